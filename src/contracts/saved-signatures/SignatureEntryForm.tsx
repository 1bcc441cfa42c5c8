/*
 * Collects a new signature or initials and hands a finished entry to `onSave`. The chosen way of
 * giving it (typing, drawing or uploading) renders its own inputs and reports a `Mark` through a
 * shared `onChange`, which stores the mark and its error together in the form. On submit, `save`
 * turns the mark into the entry that fits its method. The form does not close itself after saving;
 * whoever renders it decides that from the outcome.
 */
import { useState } from 'react'
import { SIGNATURE_FONTS as FONT_KEYS, type SignatureFont } from '@protocol/contracts/records'
import {
  type NewSavedSignature,
  type SavedSignatureKind,
  SIGNATURE_IMAGE_MAX_BYTES,
} from '@protocol/contracts/savedSignatures'
import { choiceOf } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { text, useTranslation } from '@/lib/language/translate'
import { NativeSelectField } from '../controls/labeledFields'
import { DrawingArea } from '../core/signature/DrawingArea'
import { pngToBase64 } from '../core/signature/pngText'
import { SIGNATURE_FONTS } from '../core/signature/signatureFonts'
import { shrinkSignatureImage } from './shrinkSignatureImage'
import { SignaturePreview } from './SignaturePreview'

/**
 * Used for the file picker's `accept` and again in `choose`, because `accept` is only a hint that
 * the user can get round in the picker.
 */
const PICTURE_TYPES = ['image/png', 'image/jpeg', 'image/webp']
/**
 * That is 5,242,880 bytes. A file of exactly this size still passes, since only a larger one is
 * refused. The limit applies to the chosen file, before it is shrunk.
 */
const PICTURE_MAX_BYTES = 5 * 1024 * 1024

const WORDS = {
  signature: {
    type: text('Type your signature'),
    draw: text('Draw your signature'),
    drawHelp: text(
      'Draw your signature with a mouse, pen or finger. To use the keyboard instead, choose Type it.',
    ),
    picture: text('Picture of your signature'),
    preview: text('Preview of your signature'),
  },
  initials: {
    type: text('Type your initials'),
    draw: text('Draw your initials'),
    drawHelp: text(
      'Draw your initials with a mouse, pen or finger. To use the keyboard instead, choose Type it.',
    ),
    picture: text('Picture of your initials'),
    preview: text('Preview of your initials'),
  },
}

/** What has been given so far, in the chosen way. */
type Mark =
  | { method: 'typed'; text: string }
  | { method: 'drawn'; png: Blob | null }
  | { method: 'uploaded'; image: string }

/**
 * The starting mark for each method. Choosing another method puts its empty mark in place, so a
 * drawing or picture given before is dropped and cannot be saved under the new method.
 */
const EMPTY_MARKS: Record<Mark['method'], Mark> = {
  typed: { method: 'typed', text: '' },
  drawn: { method: 'drawn', png: null },
  uploaded: { method: 'uploaded', image: '' },
}

/**
 * What the three ways share. `onChange` replaces mark and error together, so a call without an
 * error also clears the message shown before.
 */
interface WayProps {
  words: (typeof WORDS)[SavedSignatureKind]
  onChange: (mark: Mark, error?: string) => void
}

/**
 * Controlled inputs for the typed way. The font is kept by the form and not in the mark, so the
 * chosen style survives a change of method while the text does not.
 */
function Typing({
  words,
  onChange,
  typed,
  font,
  onFont,
}: WayProps & { typed: string; font: SignatureFont; onFont: (font: SignatureFont) => void }) {
  const t = useTranslation()
  // English shows the font's own label. Other languages show its translated meaning, or the
  // translated label where a font has no meaning set.
  const isEnglish = useUiLocale() === 'en'
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-3">
        <TextField
          required
          className="sm:col-span-2"
          label={t(words.type)}
          maxLength={200}
          value={typed}
          onChange={(value) => onChange({ method: 'typed', text: value })}
        />
        <NativeSelectField
          label={t('Style')}
          value={font}
          onChange={(chosen) => onFont(choiceOf(chosen, FONT_KEYS, 'script'))}
        >
          {Object.entries(SIGNATURE_FONTS).map(([key, { label, meaning }]) => (
            <option key={key} value={key}>
              {isEnglish ? label : t(meaning ?? label)}
            </option>
          ))}
        </NativeSelectField>
      </div>
      <SignaturePreview mark={{ text: typed || t('Preview'), font }} />
    </>
  )
}

/**
 * `disabled` is passed on to `DrawingArea` explicitly, because the surrounding fieldset disables
 * only native form controls.
 */
function Drawing({ words, onChange, png, disabled }: WayProps & { png: Blob | null; disabled: boolean }) {
  const t = useTranslation()
  // Serves as the `key` of `DrawingArea`. Going from 0 to 1 makes React mount a fresh one, which
  // discards the strokes held inside the old one.
  const [clearings, setClearings] = useState(0)
  const clear = () => {
    setClearings(clearings + 1)
    // The remount alone would leave the old PNG in the form, where it could still be saved.
    onChange(EMPTY_MARKS.drawn)
  }
  return (
    <div>
      <DrawingArea
        key={clearings}
        label={t(words.draw)}
        help={t(words.drawHelp)}
        readyNote=""
        png={png}
        disabled={disabled}
        invalid={false}
        onChange={(drawn) => onChange({ method: 'drawn', png: drawn })}
      />
      <Button type="button" variant="outline" size="sm" disabled={!png} onClick={clear}>
        {t('Clear drawing')}
      </Button>
    </div>
  )
}

/**
 * Checks and shrinks a chosen picture, then reports it as base64. The mark is emptied first and
 * filled when the shrinking is done, so Save stays disabled in between.
 */
function Uploading({ words, onChange, image }: WayProps & { image: string }) {
  const t = useTranslation()
  const shrinks = useStillWanted()
  const choose = async (file: File | undefined) => {
    // Begun before the checks, so a refused file or an emptied input counts as a new choice too.
    // The signal is tested after the await.
    const wanted = shrinks.begin()
    // Stays undefined when no file was chosen, which clears the mark without showing an error.
    const isRefused = file && (!PICTURE_TYPES.includes(file.type) || file.size > PICTURE_MAX_BYTES)
    onChange(
      EMPTY_MARKS.uploaded,
      isRefused ? text('Choose a PNG, JPEG or WebP picture under 5 MB.') : undefined,
    )
    if (!file || isRefused) return
    // A picture that cannot be decoded and one that is too large even at a quarter of its fitted
    // size both end as an empty string, and so share one message.
    const shrunk = await shrinkSignatureImage(file).catch(() => '')
    const error = shrunk
      ? undefined
      : text('We could not shrink that picture enough. Try a simpler or smaller one.')
    // Without this test a slow result for an earlier picture could overwrite what was chosen
    // since.
    if (!wanted.aborted) onChange({ method: 'uploaded', image: shrunk }, error)
  }
  return (
    <>
      <Field label={t(words.picture)}>
        {(attributes) => (
          <Input
            {...attributes}
            type="file"
            accept={PICTURE_TYPES.join(',')}
            onChange={(event) => void choose(event.target.files?.[0])}
          />
        )}
      </Field>
      {image && <SignaturePreview mark={{ image }} alt={t(words.preview)} />}
    </>
  )
}

/**
 * Decides whether Save is enabled. Text of spaces only, a missing PNG and an empty image string
 * all count as not given.
 */
function isGiven(mark: Mark): boolean {
  if (mark.method === 'typed') return mark.text.trim() !== ''
  return Boolean(mark.method === 'drawn' ? mark.png : mark.image)
}

/**
 * `onSave` returns nothing, so the form learns of a running request only through `disabled`.
 */
interface SignatureEntryFormProps {
  disabled: boolean
  onSave: (entry: NewSavedSignature) => void
  onCancel: () => void
}

/** Makes a signature or initials to keep: typed, drawn, or from a picture. */
export function SignatureEntryForm({ disabled, onSave, onCancel }: SignatureEntryFormProps) {
  const t = useTranslation()
  // Changing the kind swaps the wording but leaves the mark, so a drawing made as a signature can
  // still be saved as initials.
  const [kind, setKind] = useState<SavedSignatureKind>('signature')
  const [label, setLabel] = useState('')
  const [font, setFont] = useState<SignatureFont>('script')
  // Mark and error share one state, so no render can pair a new mark with the message of an old
  // one.
  const [{ mark, error }, setGiven] = useState<{ mark: Mark; error?: string }>({ mark: EMPTY_MARKS.typed })
  const way: WayProps = {
    words: WORDS[kind],
    onChange: (next, problem) => setGiven({ mark: next, error: problem }),
  }

  // Builds the entry from the label and the mark. Outer spaces are cut from the label and from
  // typed text, so " Work " is saved as "Work".
  const save = async () => {
    const entry = { kind, label: label.trim() }
    if (mark.method === 'typed') return onSave({ ...entry, text: mark.text.trim(), font })
    // Spreading the mark supplies both `method` and `image`, which was already shrunk and encoded
    // when the file was chosen.
    if (mark.method === 'uploaded') return onSave({ ...entry, ...mark })
    // Drawings are not shrunk like uploads, so their size is checked here. A PNG of exactly the
    // limit passes. A larger one stays in the form, next to the message that asks for a simpler
    // drawing.
    if (!mark.png || mark.png.size > SIGNATURE_IMAGE_MAX_BYTES)
      return way.onChange(
        mark,
        text('That drawing is too detailed to save. Clear it and draw it again, a little simpler.'),
      )
    return onSave({ ...entry, method: 'drawn', image: await pngToBase64(mark.png) })
  }

  return (
    <form
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault()
        // Reached when encoding the drawing fails. The mark is put back unchanged, so the user can
        // press Save again without drawing anew.
        save().catch(() => way.onChange(mark, text('We could not prepare that picture. Try again.')))
      }}
    >
      <fieldset disabled={disabled} className="grid min-w-0 gap-4 rounded-xl border p-4">
        <div className="grid gap-4 sm:grid-cols-3">
          <NativeSelectField
            label={t('Save as')}
            value={kind}
            onChange={(chosen) => setKind(chosen === 'initials' ? chosen : 'signature')}
          >
            <option value="signature">{t('Signature')}</option>
            <option value="initials">{t('Initials')}</option>
          </NativeSelectField>
          <TextField
            required
            label={t('Name')}
            placeholder={t('For example, Work')}
            maxLength={100}
            value={label}
            onChange={setLabel}
          />
          <NativeSelectField
            label={t('How')}
            value={mark.method}
            onChange={(chosen) => way.onChange(EMPTY_MARKS[choiceOf(chosen, ['drawn', 'uploaded'], 'typed')])}
          >
            <option value="typed">{t('Type it')}</option>
            <option value="drawn">{t('Draw it')}</option>
            <option value="uploaded">{t('Upload a picture')}</option>
          </NativeSelectField>
        </div>
        {mark.method === 'typed' && <Typing {...way} typed={mark.text} font={font} onFont={setFont} />}
        {mark.method === 'drawn' && <Drawing {...way} png={mark.png} disabled={disabled} />}
        {mark.method === 'uploaded' && <Uploading {...way} image={mark.image} />}
        {error && <Alert>{t(error)}</Alert>}
        <div className="flex justify-end gap-2">
          <Button type="button" variant="ghost" onClick={onCancel}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={!label.trim() || !isGiven(mark)}>
            {t('Save')}
          </Button>
        </div>
      </fieldset>
    </form>
  )
}
