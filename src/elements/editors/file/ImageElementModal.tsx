/*
 * Lets the host name a picture or PDF, upload its file and save both as an element. A finished
 * upload is turned into draft fields by fileFieldsOf, and the preview, the file card and the saved
 * payload all read from that one draft. Upload problems and a blocked save are reported through
 * the same setError. Removing the file only empties the file fields again, which leads back to the
 * upload prompt.
 */
import { FileText, Image } from 'lucide-react'
import { useState } from 'react'
import { PdfCanvasViewer } from '@/components/pdf/PdfCanvasViewer'
import { text, useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { extensionOf } from '../../records/media/files'
import { IMAGE_MAX_UPLOAD_MB, readImage, toImagePayload, type ImageFile } from '../../records/media/image'
import { EmptyPreview, NameField, SourceCard } from '../clips/clipParts'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { ElementFileField } from '../shared/files/ElementFileField'
import { formatMediaFileSize, type FileRules, type PickedFile } from '../shared/files/mediaFiles'
import { useFileUpload } from '../shared/files/useFileUpload'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'

const PDF_TYPE = 'application/pdf'
/**
 * The types and extensions describe the same formats in two ways, so a new format belongs in both
 * lists and in the messages below. The list of types is used a second time after the upload, in
 * onUploaded.
 */
const IMAGE_RULES: FileRules = {
  types: ['image/jpeg', 'image/png', 'image/gif', 'image/webp', 'image/svg+xml', PDF_TYPE],
  extensions: ['jpg', 'jpeg', 'png', 'gif', 'webp', 'svg', 'pdf'],
  maxMb: IMAGE_MAX_UPLOAD_MB,
  noAddress: text('Upload failed: Upload finished but the server returned no file URL. Please try again.'),
  // A name without an extension gets the plain sentence. Otherwise the extension is passed
  // separately as a variable, so that the sentence can be translated as a whole: "tool.zip" fills
  // {ext} with zip.
  unsupported({ name }) {
    const ext = extensionOf(name)
    if (!ext) return text("That file type isn't supported. Upload a JPG, PNG, GIF, WebP, SVG, or PDF.")
    return {
      text: text(
        "That file type isn't supported. Upload a JPG, PNG, GIF, WebP, SVG, or PDF. Files like .{ext} can't be added to the Elements library.",
      ),
      vars: { ext },
    }
  },
}
const STEPS = [{ id: 'file', label: text('File'), description: text('Name it and choose its file') }]
/**
 * Patched into the draft when the file is removed. It has no name member, so the name the host
 * typed survives, while the empty file_url blocks saving until another file is uploaded.
 */
const NO_FILE = { file_url: '', fileName: '', fileType: '', fileSize: 0, isPdf: false }

/** The type that the platform names counts more than the file's extension. */
function fileFieldsOf({ url, fileName, sizeBytes, type }: PickedFile) {
  // The type 'image/png' with the name "scan.pdf" gives false. An empty type with that same name
  // gives true, and the fileType below is then filled with the PDF type; with "logo.png" it would
  // become 'image'.
  const isPdf = type ? type === PDF_TYPE : extensionOf(fileName) === 'pdf'
  return {
    file_url: url,
    fileName,
    fileSize: sizeBytes,
    fileType: type || (isPdf ? PDF_TYPE : 'image'),
    isPdf,
  }
}

/**
 * Shows a prompt while there is no usable address, a plain link once the PDF viewer has failed,
 * and otherwise the file. Nothing in here resets the failure. The modal uses file_url as the key
 * of this component, so another file mounts it anew with a clean state.
 */
function ImagePreview({ file }: { file: ImageFile }) {
  const t = useTranslation()
  const [hasFailed, setFailed] = useState(false)
  const address = safeLink(file.file_url)
  if (!address)
    return <EmptyPreview icon={Image}>{t('Upload a file to see a live preview here.')}</EmptyPreview>
  // Only the PDF viewer sets this flag, which is why the message can speak of a PDF. A picture
  // that does not load stays in the branch below.
  if (hasFailed)
    return (
      <EmptyPreview icon={FileText}>
        {t('PDF uploaded. Open the file directly to preview.')}{' '}
        <a
          href={address}
          target="_blank"
          rel="noreferrer"
          className="focus-ring rounded-sm text-foreground underline"
        >
          {t('View PDF')}
        </a>
      </EmptyPreview>
    )
  return (
    <div className="absolute inset-5">
      {file.isPdf ? (
        <PdfCanvasViewer
          fileUrl={address}
          ariaLabel={file.name || t('PDF preview')}
          className="*:rounded-lg"
          onError={() => setFailed(true)}
        />
      ) : (
        <img
          src={address}
          alt={file.name || t('Uploaded image')}
          className="absolute inset-0 m-auto max-h-full max-w-full rounded-lg"
        />
      )}
    </div>
  )
}

/**
 * The two callbacks are collected by the rest parameter and handed to SourceCard unchanged.
 */
function FileCard({ file, ...actions }: { file: ImageFile; onReplace: () => void; onRemove: () => void }) {
  const t = useTranslation()
  // A size of 0 yields false, which the filter below removes before joining. The card then reads
  // "Image" alone, without a dangling separator.
  const facts = [file.isPdf ? 'PDF' : t('Image'), file.fileSize > 0 && formatMediaFileSize(file.fileSize)]
  return (
    <SourceCard
      {...actions}
      mark={
        file.isPdf ? (
          <FileText aria-hidden />
        ) : (
          <img src={safeLink(file.file_url) ?? undefined} alt="" className="size-12 object-cover" />
        )
      }
      title={file.fileName || t('Uploaded file')}
      facts={facts.filter(Boolean).join(' · ')}
    />
  )
}

/** Creates or edits a picture or a PDF that can be put on stage. */
export default function ImageElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: readImage })
  const { draft, patch, setError } = editor
  const upload = useFileUpload({
    rules: IMAGE_RULES,
    onError: setError,
    // A refused file leaves the draft untouched, so an earlier file stays in place. An accepted
    // one replaces the file fields but supplies its own name only if the name is still blank: a
    // typed "Webinar Logo" is kept.
    onUploaded(file) {
      // Applies only when the upload record states a file type. Without one there is nothing to
      // judge, and fileFieldsOf falls back on the extension where file.type is empty.
      const isRefused = !!file.record.fileType && !IMAGE_RULES.types.includes(file.type)
      if (isRefused) setError(text('Choose a valid JPG, PNG, GIF, WebP, SVG, or PDF.'))
      else patch({ ...fileFieldsOf(file), name: draft.name.trim() ? draft.name : file.name })
    },
  })
  // Holds the first thing that is missing, the name before the file, or false when both are there.
  // It turns off canProceed, and onSave tests it again and shows the message instead of saving.
  const fault =
    (!draft.name.trim() && text('Please name this element.')) ||
    (!draft.file_url && text('Please upload a file before saving.'))
  // Joined with a line break for the upload hint, so each entry stands on its own line.
  const hints = [
    t('JPG, PNG, GIF, WebP, SVG, or PDF · Max {size}MB', { size: IMAGE_MAX_UPLOAD_MB }),
    t('Other file types (zip, exe, executable archives, etc.) are blocked for safety.'),
  ]

  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Image') : t('New Image / File')}
      icon={Image}
      accentColor="#a64dff"
      steps={translateLabels(t, STEPS)}
      canProceed={!fault && !upload.isUploading}
      previewMode="raw"
      preview={<ImagePreview key={draft.file_url} file={draft} />}
      onSave={() => (fault ? setError(fault) : editor.save(toImagePayload(draft)))}
    >
      <NameField
        label={t('Element Name *')}
        placeholder={t('e.g., Webinar Logo')}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <fieldset className="min-w-0">
        <legend className="mb-2 text-sm leading-none font-medium">{t('File *')}</legend>
        <ElementFileField
          upload={upload}
          uploadLabel={t('Click to upload an image or PDF')}
          uploadHint={hints.join('\n')}
          card={(replace) =>
            draft.file_url && <FileCard file={draft} onReplace={replace} onRemove={() => patch(NO_FILE)} />
          }
        />
        <p className="mt-3 text-xs text-muted-foreground">
          {t('Once saved, this file appears in the Elements library and can be dropped on the stage.')}
        </p>
      </fieldset>
    </ElementWizardShell>
  )
}
