/*
 * Shows a dialog that translates text between two chosen languages while it is typed. One
 * `request` object holds the input, both languages and perhaps an already known translation;
 * `useTextTranslation` turns it into what the output pane shows. Every edit goes through `change`,
 * which replaces `request` and discards the known translation, while the swap button replaces it
 * through `swapLanguages`. The panes and selects hold no text or language of their own, so what
 * they show follows from `request` and the hook's result.
 */
import { ArrowLeftRight, Check, Copy, Languages } from 'lucide-react'
import { useId, useState } from 'react'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { Label } from '@/components/ui/Label'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { formatLanguageLabel } from '@/realtime/settings/languageDisplayName'
import {
  AUTO_DETECT_LANGUAGE,
  CAPTION_LANGUAGES,
  type LanguageEntry,
} from '@/realtime/speech/languages/captionLanguages'
import type { DialogProps } from '../../places/Place'
import { captionLanguage } from '../captionPreferences'
import { swapLanguages, type TranslatedText, useTextTranslation } from './useTextTranslation'

/**
 * Detection is offered for the source only. The swap button is disabled while it is chosen, since
 * a swap would make it the target, which the target list doesn't contain.
 */
const SOURCE_LANGUAGES = [AUTO_DETECT_LANGUAGE, ...CAPTION_LANGUAGES]
/**
 * Both panes share these sizes so that they stay equally high side by side; the output pane adds
 * its own colour and room for the copy button.
 */
const PANE_CLASSES = 'h-28 resize-none sm:h-48'

interface LanguageSelectProps {
  label: string
  languages: readonly LanguageEntry[]
  value: string
  onChange: (id: string) => void
}

function LanguageSelect({ label, languages, value, onChange }: LanguageSelectProps) {
  // A generated id ties the label to its select. The component is rendered twice in one dialog, so
  // a fixed id would occur twice and both labels would point to the same select.
  const id = useId()
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-2">
      <Label htmlFor={id}>{label}</Label>
      <ChoiceSelect
        id={id}
        value={value}
        choices={languages.map((language) => [language.id, formatLanguageLabel(language)])}
        onChange={onChange}
      />
    </div>
  )
}

function InputPane({ value, onChange }: { value: string; onChange: (typed: string) => void }) {
  const t = useTranslation()
  const id = useId()
  // This counts UTF-16 units, not visible characters: `Hello` gives 5, but a single emoji such as
  // 😀 gives 2.
  const count = value.length
  return (
    <div className="flex flex-col gap-2">
      <div className="flex h-5 items-center justify-between">
        <Label htmlFor={id}>{t('Your Text')}</Label>
        <span className="text-xs text-muted-foreground tabular-nums">
          {count === 1 ? t('{count} character', { count }) : t('{count} characters', { count })}
        </span>
      </div>
      <Textarea
        id={id}
        dir="auto"
        className={PANE_CLASSES}
        placeholder={t('Type or paste text here...')}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
    </div>
  )
}

/**
 * Takes the hook's result as its props, so a field added to or renamed in `useTextTranslation`
 * reaches this pane through the spread in the panel. The copy button exists only while there is a
 * translation, and the placeholder doubles as the place where a failure is told.
 */
function OutputPane({ translation, placeholder, isTranslating }: ReturnType<typeof useTextTranslation>) {
  const t = useTranslation()
  const id = useId()
  const { outcome, copy } = useCopied()
  // A copy that didn't work is reported by a falsy result. The textarea is read-only but not
  // disabled, so the text can still be selected by hand as the message suggests.
  const copyTranslation = async () => {
    if (!(await copy(translation))) toast.error(t('Could not copy. Try selecting the text manually.'))
  }
  return (
    <div className="relative flex flex-col gap-2">
      <div className="flex h-5 items-center justify-between">
        <Label htmlFor={id}>{t('Translation')}</Label>
        {isTranslating && (
          <span className="flex items-center gap-1.5 text-xs text-muted-foreground">
            <Spinner className="size-3" />
            {t('Translating...')}
          </span>
        )}
      </div>
      <Textarea
        id={id}
        readOnly
        dir="auto"
        className={`${PANE_CLASSES} bg-primary/8 pr-12`}
        placeholder={t(placeholder)}
        value={translation}
      />
      {translation && (
        <Button
          variant="ghost"
          size="icon"
          className="absolute top-8 right-1"
          aria-label={t('Copy')}
          onClick={() => void copyTranslation()}
        >
          {outcome === 'copied' ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
        </Button>
      )}
    </div>
  )
}

/** Translates what is typed, at first into the language of the captions. It keeps its text while it is closed. */
export default function TextTranslatorPanel({ isOpen, onClose }: DialogProps) {
  const t = useTranslation()
  // The state lives here and not inside the dialog's content, so closing the dialog doesn't clear
  // it as long as this component stays mounted. The initial function runs once per mount: a
  // caption language that is changed later doesn't move the target under text that is already
  // there.
  const [request, setRequest] = useState<TranslatedText>(() => ({
    input: '',
    source: AUTO_DETECT_LANGUAGE.id,
    target: captionLanguage.get(),
  }))
  const { input, source, target } = request
  const result = useTextTranslation(request)
  // `known` belongs to one exact input and language pair, so every edit has to drop it. After a
  // swap, `known` might be `Hello` for the input `es:Hello`; if it survived typing, the hook would
  // keep its query disabled and go on showing `Hello` for the new text. `changes` is spread last
  // so that the edited field wins over the old one.
  const change = (changes: Partial<TranslatedText>) =>
    setRequest({ ...request, known: undefined, ...changes })
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent className="max-w-3xl">
        <div className="flex items-center gap-3 pr-8">
          <span className="bg-brand-gradient grid size-10 shrink-0 place-items-center rounded-xl text-white">
            <Languages aria-hidden className="size-5" />
          </span>
          <div>
            <DialogTitle>{t('Text Translator')}</DialogTitle>
            <DialogDescription>{t('Translate typed chat text')}</DialogDescription>
          </div>
        </div>
        <div className="grid grid-cols-[1fr_auto] items-end gap-x-2 gap-y-3 sm:grid-cols-[1fr_auto_1fr]">
          <LanguageSelect
            label={t('Source Language')}
            languages={SOURCE_LANGUAGES}
            value={source}
            onChange={(id) => change({ source: id })}
          />
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Swap languages')}
            disabled={source === AUTO_DETECT_LANGUAGE.id}
            onClick={() => setRequest(swapLanguages(request, result.translation))}
          >
            <ArrowLeftRight aria-hidden />
          </Button>
          <LanguageSelect
            label={t('Target Language')}
            languages={CAPTION_LANGUAGES}
            value={target}
            onChange={(id) => change({ target: id })}
          />
        </div>
        <div className="grid gap-4 sm:grid-cols-2 sm:gap-13">
          <InputPane value={input} onChange={(typed) => change({ input: typed })} />
          <OutputPane {...result} />
        </div>
        <p className="flex flex-wrap items-center gap-x-2 text-xs text-muted-foreground">
          <span className="size-1.5 rounded-full bg-success motion-safe:animate-breathe" />
          {t('Text translation active')}
          <span className="ml-auto">{t('Powered by AI Translation')}</span>
        </p>
      </DialogContent>
    </Dialog>
  )
}
