/*
 * Renders the input part of the composer: the textarea, the chip of an attached file, a dictation
 * error, the category chips and the buttons for files, dictation and sending. It keeps no request
 * data itself; text, category, kind, file and dictation come from the draft object, and changes go
 * back through that object's functions. Enter and the Generate button both end in `draft.submit`.
 * While `generating` is true the textarea is read-only and the file controls are disabled, but a
 * running dictation can still be stopped.
 */
import { Mic, Paperclip, Sparkles, Square, X } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { assetFileName } from '../builders/accountFile'
import { findWendroCategory } from '../catalog/wendroTypes'
import { CategoryChips, Chip } from './chips'
import type { WendroDraft } from './useWendroDraft'

/**
 * The dynamic import lets the bundler split the modal off, and `FileButton` mounts it only while
 * it is open.
 */
const AssetLibraryModal = lazyPage(() => import('../../editors/media-library/AssetLibraryModal'))

/**
 * A module constant can't call the translation hook, so the labels are only wrapped in `text` here
 * and pass through `t` when they are rendered.
 */
const DICTATION_LABELS = {
  idle: text('Dictate'),
  starting: text('Starting…'),
  listening: text('Listening…'),
  stopping: text('Stopping…'),
}

/**
 * The most specific hint wins: the chosen kind's own placeholder, then one built from the
 * category, then the general sentence.
 */
function placeholderOf({ entry, intent }: WendroDraft, t: Translate): string {
  if (entry) return t(entry.placeholder)
  const category = findWendroCategory(intent)
  // The scaffold is trimmed because the template adds the space itself: a scaffold like "Poll: "
  // would otherwise leave two spaces before the description.
  return category
    ? `${t(category.scaffold.trim())} ${t(category.description)}…`
    : t('Describe an element, or paste a link or a script…')
}

function DictationButton({ dictation, disabled }: Pick<WendroDraft, 'dictation'> & { disabled: boolean }) {
  const t = useTranslation()
  const { isOffered, state, toggle } = dictation
  if (!isOffered) return null
  // Only a new dictation is blocked by `disabled`; the button for the other states leaves that
  // flag out.
  if (state === 'idle')
    return (
      <Button variant="ghost" size="icon" title={t('Dictate')} disabled={disabled} onClick={toggle}>
        <Mic aria-hidden />
      </Button>
    )
  // Starting, listening and stopping share this button, and a press goes to the same `toggle`.
  // Only `listening` shows the square; the two states that wait for the recognizer show the
  // spinner. The `aria-live` label lets a screen reader announce each change.
  return (
    <Button variant="outline" title={t('Stop dictation')} className="px-3" onClick={toggle}>
      {state === 'listening' ? (
        <Square aria-hidden className="size-3 animate-breathe fill-current text-destructive" />
      ) : (
        <Spinner />
      )}
      <span aria-live="polite">{t(DICTATION_LABELS[state])}</span>
    </Button>
  )
}

/** Offered where a file can become the element: without a category, in "Show", and for kinds that take one. */
function FileButton({ draft, disabled }: { draft: WendroDraft; disabled: boolean }) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const { entry, intent, setFile } = draft
  // A chosen kind decides first: an `acceptsAsset` of false hides the button even in "show",
  // because `??` falls through only on null or undefined. Without a kind, no category and "show"
  // give true, while "announce" gives false.
  const takesFile = entry?.acceptsAsset ?? (!intent || intent === 'show')
  if (!takesFile) return null
  // Picking a file only calls `setFile`; the modal goes away when it calls `onClose`.
  // `assetFilter` is undefined as long as no kind is chosen.
  return (
    <>
      <Button
        variant="ghost"
        size="icon"
        title={t('Pick an account file')}
        disabled={disabled}
        onClick={() => setOpen(true)}
      >
        <Paperclip aria-hidden />
      </Button>
      {isOpen && (
        <PartBoundary id="wendro-files">
          <AssetLibraryModal
            filterType={entry?.assetFilter}
            onSelect={setFile}
            onClose={() => setOpen(false)}
          />
        </PartBoundary>
      )}
    </>
  )
}

/** Where a request is typed, pasted or dictated, and sent. */
export function RequestBox({ draft, generating }: { draft: WendroDraft; generating: boolean }) {
  const t = useTranslation()
  // `box` is the draft's ref to the textarea. The text itself is controlled: it is read from
  // `draft.prompt` and written with `draft.write`.
  const { box, file, dictation } = draft
  // On a touch screen Enter is the only way to a new line.
  function submitOnEnter(event: KeyboardEvent) {
    // Shift+Enter stays a line break. During input method composition Enter confirms the suggested
    // characters, so sending then would cut off a word that is still being written.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing || hasCoarsePointer()) return
    // Without this the browser would also insert a line break into the text that is being sent.
    event.preventDefault()
    void draft.submit()
  }
  return (
    <div className="wendro-box flex flex-col gap-2 pb-3">
      <textarea
        ref={box}
        aria-label={t('Ask Stream Wendro')}
        placeholder={placeholderOf(draft, t)}
        inputMode={draft.entry?.inputMode === 'url' ? 'url' : 'text'}
        readOnly={generating}
        value={draft.prompt}
        className="field-sizing-content max-h-52 min-h-18 w-full resize-none px-4 pt-3.5 text-base outline-none placeholder:text-muted-foreground read-only:text-muted-foreground"
        onChange={(event) => draft.write(event.target.value)}
        onKeyDown={submitOnEnter}
      />
      {file && (
        <div className="px-3">
          <Chip
            aria-label={t('Remove {name}', { name: assetFileName(file) })}
            disabled={generating}
            onClick={() => draft.setFile(null)}
          >
            <Paperclip aria-hidden className="size-3.5 shrink-0" />
            <span className="truncate text-foreground">{assetFileName(file)}</span>
            <X aria-hidden className="size-3.5 shrink-0" />
          </Chip>
        </div>
      )}
      {dictation.error && (
        <ErrorText role="alert" className="px-4">
          {t(dictation.error)}
        </ErrorText>
      )}
      <div className="flex flex-wrap items-center gap-2 px-3">
        <CategoryChips tone={draft.intent} onChange={draft.chooseCategory} />
        <div className="ml-auto flex items-center gap-1">
          <FileButton draft={draft} disabled={generating} />
          <DictationButton dictation={dictation} disabled={generating} />
          <Button
            className="ml-1"
            disabled={!draft.canSubmit}
            aria-busy={generating}
            onClick={() => void draft.submit()}
          >
            {generating ? <Spinner /> : <Sparkles aria-hidden />}
            {generating ? t('Generating...') : t('Generate')}
          </Button>
        </div>
      </div>
    </div>
  )
}
