/*
 * Lets a signer type a signature and pick a font, or draw it, and gives the parent one value for
 * both ways. The parent owns the value, while this control keeps only the mode and a counter that
 * remounts the drawing pad. Typing reports a mark at each change; drawing reports null during a
 * stroke and a blob afterwards. Clearing or switching the mode always sends null first, so a value
 * never outlives the mode it was made in.
 */
import { Eraser } from 'lucide-react'
import { useId, useState } from 'react'
import type { SignatureFont, SignatureMethod, TypedMark } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { text, useTranslation } from '@/lib/language/translate'
import { DrawingArea } from './DrawingArea'
import { INK_COLOR } from './SignatureCanvas'
import { getSignatureFontFamily, SIGNATURE_FONTS } from './signatureFonts'

/** A signature or initials as a signer gave them; a drawing is a PNG of 640 × 240 pixels. */
export type SignatureInputValue = TypedMark | { method: 'drawn'; blob: Blob }
export type SignatureKind = 'signature' | 'initials'
type Mode = SignatureInputValue['method']

/**
 * Keyed by `SignatureKind`, so that signature and initials share the components. The words are
 * translated only on rendering, by `t`, as no language is known when the module loads.
 */
const WORDS = {
  signature: {
    name: text('Signature'),
    modes: text('How to add your signature'),
    type: text('Type your signature'),
    preview: text('Signature preview'),
    draw: text('Draw your signature'),
    ready: text('Signature ready. Draw on the pad to replace it, or Clear to start over.'),
  },
  initials: {
    name: text('Initials'),
    modes: text('How to add your initials'),
    type: text('Type your initials'),
    preview: text('Initials preview'),
    draw: text('Draw your initials'),
    ready: text('Initials ready. Draw on the pad to replace them, or Clear to start over.'),
  },
}

/**
 * `SignatureInput` filters this list by the contract's method: `either` keeps both entries,
 * `typed` or `drawn` keeps its own.
 */
const MODES = [
  { value: 'typed', label: 'Type', meaning: text('Type on the keyboard') },
  { value: 'drawn', label: text('Draw') },
] as const
const FONTS = (['script', 'serif', 'sans'] as const).map((value) => ({ value, ...SIGNATURE_FONTS[value] }))

interface ChooserProps<Value> {
  label: string
  /** A label that means something else elsewhere in the catalogs is translated by its `meaning`. */
  options: readonly { value: Value; label: string; meaning?: string }[]
  chosen: Value
  onChoose: (value: Value) => void
}

/** Radio buttons that look like one switch. */
function Chooser<Value extends string>({ label, options, chosen, onChoose }: ChooserProps<Value>) {
  const t = useTranslation()
  // Radio buttons with the same name form one group in the browser. A name of its own keeps the
  // font chooser apart from the mode chooser, and one signature control apart from another.
  const name = useId()
  // English shows the label as written, so the first mode reads "Type". Other languages look up
  // its `meaning`, "Type on the keyboard", which can't be mistaken for a kind of thing.
  const isEnglish = useUiLocale() === 'en'
  return (
    <div role="radiogroup" aria-label={label} className="flex w-fit rounded-lg bg-secondary p-0.5">
      {options.map((option) => (
        <label key={option.value} className="relative">
          <input
            type="radio"
            name={name}
            checked={option.value === chosen}
            onChange={() => onChoose(option.value)}
            className="focus-ring peer absolute inset-0 size-full cursor-pointer appearance-none rounded-md"
          />
          <span className="flex h-8 items-center rounded-md px-3.5 text-sm font-medium whitespace-nowrap text-muted-foreground transition-colors peer-checked:bg-card peer-checked:text-foreground peer-checked:shadow-xs peer-disabled:opacity-60 pointer-coarse:h-10">
            {isEnglish ? option.label : t(option.meaning ?? option.label)}
          </span>
        </label>
      ))}
    </div>
  )
}

interface TypingAreaProps {
  kind: SignatureKind
  /**
   * Never null: the parent passes an empty mark in the script font while there is no typed value.
   */
  typed: TypedMark
  /**
   * Receives the whole mark at each edit, so a new font keeps the text and new text keeps the
   * font. Emptying the field gives a mark with empty text, not null.
   */
  onChange: (typed: TypedMark) => void
  invalid: boolean
}

function TypingArea({ kind, typed, onChange, invalid }: TypingAreaProps) {
  const t = useTranslation()
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Input
          data-signature-entry=""
          aria-label={t(WORDS[kind].type)}
          aria-invalid={invalid}
          placeholder={t(WORDS[kind].type)}
          maxLength={200}
          autoComplete="off"
          spellCheck={false}
          className="min-w-48 flex-1"
          value={typed.text}
          onChange={(event) => onChange({ ...typed, text: event.target.value })}
        />
        <Chooser<SignatureFont>
          label={t('Signature font')}
          options={FONTS}
          chosen={typed.font}
          onChoose={(font) => onChange({ ...typed, font })}
        />
      </div>
      <figure
        aria-label={t(WORDS[kind].preview)}
        className="rounded-xl bg-white px-6 py-5 ring ring-slate-300"
      >
        <p
          className="min-h-11 border-b border-dashed border-slate-300 text-[32px] leading-10 wrap-anywhere"
          style={{ fontFamily: getSignatureFontFamily(typed.font), color: INK_COLOR }}
        >
          {typed.text}
        </p>
      </figure>
    </>
  )
}

export interface SignatureInputProps {
  kind?: SignatureKind
  /** Which modes the contract allows. */
  method?: SignatureMethod
  /** Null for nothing yet, and while a stroke is being drawn. */
  value: SignatureInputValue | null | undefined
  /**
   * Null means that the former value no longer holds, so the parent must store it: a value kept
   * after a switch would pull the mode back.
   */
  onChange: (value: SignatureInputValue | null) => void
  /**
   * The fieldset disables the inputs and buttons inside it. A canvas is no form control, so the
   * drawing pad gets the flag as a property of its own.
   */
  disabled?: boolean
  invalid?: boolean
}

/** The one control for giving a signature or initials: typed in one of three faces, or drawn. */
export function SignatureInput(props: SignatureInputProps) {
  const { kind = 'signature', method = 'either', value, onChange, disabled = false, invalid = false } = props
  const t = useTranslation()
  const words = WORDS[kind]
  // A given value decides the first mode. Without one it is `drawn` only if the contract allows
  // nothing else, so `either` starts with typing.
  const [mode, setMode] = useState<Mode>(value?.method ?? (method === 'drawn' ? 'drawn' : 'typed'))
  // Follows a value that arrives later, such as a saved drawing while the mode is `typed`. Setting
  // state while rendering makes React start this render again before it renders the children, so
  // the wrong area isn't shown. The condition is false in the repeat, which ends it.
  if (value && value.method !== mode) setMode(value.method)
  // Serves as the `key` of the drawing area. A null value alone doesn't wipe the canvas, since
  // null is also reported while a stroke is drawn; a new key mounts an empty pad.
  const [clearings, setClearings] = useState(0)
  const clear = () => {
    setClearings(clearings + 1)
    onChange(null)
  }
  const switchTo = (next: Mode) => {
    // The value has to go along with the old mode. If a typed value stayed while the mode became
    // `drawn`, the comparison during rendering would set it back to `typed`.
    clear()
    setMode(next)
  }

  return (
    <fieldset aria-label={t(words.name)} disabled={disabled} className="grid min-w-0 gap-3">
      <div className="flex items-center justify-between gap-3">
        <Chooser<Mode>
          label={t(words.modes)}
          options={MODES.filter((option) => method === 'either' || method === option.value)}
          chosen={mode}
          onChoose={switchTo}
        />
        <Button type="button" variant="ghost" size="sm" className="text-muted-foreground" onClick={clear}>
          <Eraser aria-hidden />
          {t('Clear')}
        </Button>
      </div>
      {mode === 'typed' ? (
        <TypingArea
          kind={kind}
          typed={value?.method === 'typed' ? value : { method: 'typed', text: '', font: 'script' }}
          onChange={onChange}
          invalid={invalid}
        />
      ) : (
        <DrawingArea
          key={clearings}
          label={t(words.draw)}
          readyNote={t(words.ready)}
          png={value?.method === 'drawn' ? value.blob : null}
          onChange={(blob) => onChange(blob && { method: 'drawn', blob })}
          disabled={disabled}
          invalid={invalid}
        />
      )}
    </fieldset>
  )
}
