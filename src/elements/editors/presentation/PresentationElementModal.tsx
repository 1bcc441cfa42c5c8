/*
 * Edits a slide deck in a two-step wizard: name and file first, then the transition. One draft,
 * held by useElementDraft, feeds both steps, the preview and the save, while useDeckFile writes
 * the chosen file with its slides and notes into that same draft. The type label, slide count and
 * icon are derived from the draft on each render, so they follow a new file without further work.
 * The first fault found in the draft blocks the first step and is checked again on save.
 */
import { CircleCheck, FileText, FolderOpen, Image, Presentation, Upload } from 'lucide-react'
import { createElement, useState } from 'react'
import { capitalize } from '@protocol/fields'
import { PdfCanvasViewer } from '@/components/pdf/PdfCanvasViewer'
import { Button } from '@/components/ui/Button'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import {
  DECK_MAX_UPLOAD_MB,
  isConvertibleType,
  readDeck,
  readPresentation,
  type PresentationDraft,
} from '../../records/media/presentation'
import { SLIDE_TRANSITIONS } from '../../stage/presentation/slideTransitions'
import { EmptyPreview, FilePreview, NameField, SourceCard } from '../clips/clipParts'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { OptionCardGroup } from '../shared/controls'
import { ElementFileField, LibraryOpener } from '../shared/files/ElementFileField'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft, type ElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { useDeckFile } from './useDeckFile'

/**
 * The position in this list is the step number used below: 0 shows the deck step, any other number
 * shows the transition step, and a failed save returns to 0. Reordering the entries means changing
 * those places too.
 */
const STEPS = [
  { id: 'deck', label: text('Deck'), description: text('Name it and choose its file') },
  { id: 'transition', label: text('Transition'), description: text('Choose how slides change') },
]
const TYPE_LABELS: Readonly<Record<string, string>> = {
  ppt: 'PowerPoint',
  pptx: 'PowerPoint',
  key: 'Keynote',
}

type Editor = ElementDraft<PresentationDraft>

/**
 * A type without its own label is shown in capitals: 'pdf' gives 'PDF', while 'ppt' and 'pptx'
 * both give 'PowerPoint'.
 */
const typeLabelOf = ({ sourceFileType }: PresentationDraft) =>
  TYPE_LABELS[sourceFileType] ?? sourceFileType.toUpperCase()
/**
 * Only a count of exactly 1 takes the singular, so an empty deck reads '0 slides'. Both forms are
 * whole sentences for the translator, not a word with an ending added.
 */
const slideCountOf = (t: Translate, { slides: { length: count } }: PresentationDraft) =>
  count === 1 ? t('{count} slide', { count }) : t('{count} slides', { count })

function iconOf({ sourceFileType, convertedFrom, fileType }: PresentationDraft) {
  // This comes before the look at fileType because an uploaded deck that was converted is held
  // with fileType 'pdf' and would otherwise get the plain document icon.
  if (convertedFrom || isConvertibleType(sourceFileType)) return Presentation
  return fileType === 'image' ? Image : FileText
}

/** What the conversion to PDF leaves out. */
const lossOf = ({ convertedFrom }: PresentationDraft) =>
  convertedFrom === 'key'
    ? text(
        'Only the number of slides is kept, not what is on them. To show them, export the presentation as a PDF and upload that.',
      )
    : text(
        'Only the text of your slides is kept. To show them as they look, export the presentation as a PDF and upload that.',
      )

/**
 * The two lines about conversion hang on convertedFrom, which is an empty string for a file that
 * was taken as it is. The warning stands beside the success line because a converted deck keeps
 * only part of its content.
 */
function DeckCard({ deck, onReplace }: { deck: PresentationDraft; onReplace: () => void }) {
  const t = useTranslation()
  const facts = (
    <>
      <p>{`${typeLabelOf(deck)} · ${slideCountOf(t, deck)}`}</p>
      {deck.convertedFrom && (
        <>
          <p className="text-success">{t('Converted to PDF for stage playback')}</p>
          <p className="text-warning">{t(lossOf(deck))}</p>
        </>
      )}
    </>
  )
  // The icon component is picked at run time, so createElement takes the result of iconOf directly
  // instead of needing a capitalized variable for a JSX tag.
  return (
    <SourceCard
      mark={createElement(iconOf(deck), { 'aria-hidden': true })}
      title={deck.name || t('Uploaded file')}
      facts={facts}
      onReplace={onReplace}
    />
  )
}

/**
 * Takes the whole editor but uses only the draft and patch. The name is patched here directly,
 * while the file reaches the draft through useDeckFile, whether it is uploaded or picked from the
 * library.
 */
function DeckStep({
  editor: { draft, patch },
  file,
}: {
  editor: Editor
  file: ReturnType<typeof useDeckFile>
}) {
  const t = useTranslation()
  // Shared by both buttons, so they are disabled together. isUploading also covers the time in
  // which the pages are read, so neither button starts a second choice in that time. `as const`
  // keeps 'button' and 'outline' as literal types instead of plain strings.
  const way = { type: 'button', variant: 'outline', disabled: file.upload.isUploading } as const
  return (
    <>
      <NameField
        label={t('Presentation Name *')}
        placeholder={t('e.g., Q4 Sales Deck')}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <fieldset className="min-w-0">
        <legend className="text-sm leading-none font-medium">{t('File *')}</legend>
        <p className="mt-1.5 mb-3 text-xs text-muted-foreground">
          {t('Required. Upload a PDF, PowerPoint, Keynote, or slide image file to continue.')}
        </p>
        <ElementFileField
          upload={file.upload}
          chooserLabel={t('Presentation file')}
          uploadLabel={t('Drop or click to upload')}
          uploadHint={t('PDF, PowerPoint (.ppt, .pptx), Keynote (.key), JPG, PNG, or GIF . Max {size}MB', {
            size: DECK_MAX_UPLOAD_MB,
          })}
          busyHint={t('This may take a moment for large files')}
          ways={(choose) => (
            <div className="mb-3 flex flex-wrap gap-2 *:flex-1">
              <LibraryOpener kind="document" onPick={file.pick}>
                {(open) => (
                  <Button {...way} onClick={open}>
                    <FolderOpen aria-hidden />
                    {t('Browse Library')}
                  </Button>
                )}
              </LibraryOpener>
              <Button {...way} onClick={choose}>
                <Upload aria-hidden />
                {t('Upload New')}
              </Button>
            </div>
          )}
          card={(replace) => draft.fileUrl && <DeckCard deck={draft} onReplace={replace} />}
        />
      </fieldset>
    </>
  )
}

function TransitionStep({ editor: { draft, patch } }: { editor: Editor }) {
  const t = useTranslation()
  // The card at the end appears only with at least one slide. Its text depends on convertedFrom: a
  // 'pptx' that became a PDF reads 'PowerPoint converted to PDF', a plain 'pdf' reads 'PDF
  // uploaded successfully'.
  const [count, type] = [draft.slides.length, typeLabelOf(draft)]
  // The transitions carry `id` and `name`, where the cards want `value` and `label`, so they are
  // mapped by hand here.
  const options = SLIDE_TRANSITIONS.map(({ id, name, description }) => ({
    value: id,
    label: t(name),
    description: t(description),
  }))
  return (
    <>
      <OptionCardGroup
        label={t('Slide Transition Effect')}
        columns={3}
        value={draft.transition}
        options={options}
        onChange={(transition) => patch({ transition })}
      />
      {count > 0 && (
        <SourceCard
          mark={<CircleCheck aria-hidden />}
          title={count === 1 ? t('{count} slide ready', { count }) : t('{count} slides ready', { count })}
          facts={
            draft.convertedFrom
              ? t('{type} converted to PDF', { type })
              : t('{type} uploaded successfully', { type })
          }
        />
      )}
    </>
  )
}

/**
 * Shows the PDF if the deck has one, otherwise its first image. A failed load is remembered for as
 * long as this component is mounted; DeckPreview gives it the file's address as key, so that a new
 * file starts without the old failure.
 */
function FirstSlide({ draft }: { draft: PresentationDraft }) {
  const t = useTranslation()
  const [hasFailed, setFailed] = useState(false)
  const { pdfUrl, images } = readDeck(draft)
  // The PDF goes first. The address is passed through safeLink before it reaches the viewer or the
  // image, and an empty result leads to the placeholder below.
  const address = safeLink(pdfUrl || images[0])
  const fail = () => setFailed(true)
  // A missing address and a failed load end in the same placeholder, which still names the type,
  // so the preview is not left blank.
  if (!address || hasFailed)
    return (
      <EmptyPreview icon={iconOf(draft)}>
        <p>{typeLabelOf(draft)}</p>
        {draft.convertedFrom && <p>{t('Ready as PDF on stage')}</p>}
      </EmptyPreview>
    )
  if (pdfUrl)
    return <PdfCanvasViewer fileUrl={address} className="aspect-video h-auto *:rounded-lg" onError={fail} />
  return <img src={address} alt={t('Slide preview')} className="mx-auto max-h-75 rounded-lg" onError={fail} />
}

function DeckPreview({ draft }: { draft: PresentationDraft }) {
  const t = useTranslation()
  if (!draft.fileUrl)
    return <EmptyPreview icon={Presentation}>{t('Upload a file to see the slide preview here')}</EmptyPreview>
  // A stored transition that is not in the list is still shown, with its raw value capitalized,
  // instead of leaving the chip empty.
  const known = SLIDE_TRANSITIONS.find(({ id }) => id === draft.transition)
  const transition = known ? t(known.name) : capitalize(draft.transition)
  return (
    <FilePreview name={draft.name || t('Untitled Presentation')} chips={[slideCountOf(t, draft), transition]}>
      <FirstSlide key={draft.fileUrl} draft={draft} />
    </FilePreview>
  )
}

/**
 * Returns the first fault in the order in which the fields are filled in, or null for a deck that
 * can be saved. A name of spaces counts as empty. The slide check comes last because slides arrive
 * only after a file, and without a file the advice to upload one is more useful.
 */
function faultOf({ name, fileUrl, slides }: PresentationDraft): string | null {
  if (!name.trim()) return text('Please enter a name.')
  if (!fileUrl)
    return text(
      'Please upload a supported presentation file: PDF, PowerPoint (.ppt, .pptx), Keynote (.key), JPG, PNG, or GIF.',
    )
  return slides.length > 0 ? null : text('Presentation must have at least one slide.')
}

/** Creates or edits a slide deck. */
export default function PresentationElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  // The callback names `editor` before its declaration. That works because it runs only on a save,
  // when `editor` has long been assigned; calling it during this render would throw. The catch
  // turns a failed save into a message, so the promise handed back does not reject for that
  // failure.
  const onSave: ElementEditorProps['onSave'] = (payload) =>
    props.onSave(payload).catch(() => editor.setError(text('Failed to save presentation. Please try again.')))
  const editor = useElementDraft({ ...props, onSave }, { read: readPresentation })
  const file = useDeckFile(editor)
  const { draft, step } = editor
  const fault = faultOf(draft)

  // slide_count is taken from the slides at the moment of saving, so it matches them even if the
  // draft held an older count. With a fault nothing is saved, and the wizard goes back to step 0,
  // where the name and the file can be corrected.
  const save = () => {
    if (!fault) return editor.save({ ...draft, slide_count: draft.slides.length })
    editor.setStep(0)
    return editor.setError(fault)
  }
  // The fault holds back only the first step, since the second has nothing to correct it with;
  // save checks it again for that reason. A running upload or reading blocks both steps, because
  // the slides enter the draft only at its end.
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Presentation') : t('Create Presentation')}
      icon={Presentation}
      accentColor="#f97316"
      steps={translateLabels(t, STEPS)}
      canProceed={(step > 0 || !fault) && !file.upload.isUploading}
      previewMode="raw"
      preview={<DeckPreview draft={draft} />}
      onSave={save}
    >
      {step === 0 ? <DeckStep editor={editor} file={file} /> : <TransitionStep editor={editor} />}
    </ElementWizardShell>
  )
}
