/*
 * Edits a QR code in three steps over one draft: link, look and position. On each render the draft
 * is turned into the payload that would be saved, and that one result decides whether the first
 * step may be left, what the preview shows and what save writes. The logo upload lives here and
 * not in its step, so it goes on and still blocks the wizard when the step changes.
 */
import { QrCode } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { buildQrCodePayload, normalizeQrCodeConfig, type QrCodeDraft } from '@/elements/records/qrCode'
import QrCodeRenderer from '@/elements/stage/qr-code/QrCodeCard'
import { text, useTranslation } from '@/lib/language/translate'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { PICTURE_RULES } from '../shared/files/PictureField'
import { useFileUpload } from '../shared/files/useFileUpload'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { LinkStep, LookStep, PlacementStep } from './qrCodeSteps'

/**
 * Each step carries its own body, so the order can be changed here alone, except that the link
 * must stay first: canProceed checks the payload only on step 0.
 */
const STEPS = [
  { id: 'link', label: text('Link'), description: text('Choose where the code leads'), Body: LinkStep },
  { id: 'look', label: text('Look'), description: text('Choose how it looks'), Body: LookStep },
  {
    id: 'position',
    label: text('Position'),
    description: text('Place it on the stage'),
    Body: PlacementStep,
  },
] as const

/** A new code starts with empty texts, so that the fields show their placeholders. */
function readDraft(value: AnyRecord | null): QrCodeDraft {
  // Normalizing also runs for a new code, with null, which supplies the starting colors, size and
  // position. Only the fields named here enter the draft.
  const { url, name, label, qrColor, qrBgColor, logoUrl, size, position, showLabel, frameStyle } =
    normalizeQrCodeConfig(value)
  const texts = value ? { name, label } : { name: '', label: '' }
  return { ...texts, url, qrColor, qrBgColor, logoUrl, size, position, showLabel, frameStyle }
}

/** Creates or edits a QR code. */
export default function QrCodeElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: readDraft })
  const { draft, patch, step, setError } = editor
  const logoUpload = useFileUpload({
    rules: PICTURE_RULES,
    // Only the address is patched, so changes made to other fields during the upload are kept.
    onUploaded: ({ url }) => patch({ logoUrl: url }),
    // An empty fault is passed on as it is, so it can clear the message; any real one is replaced
    // by a single text about the logo.
    onError: (fault) => setError(fault && text('Could not upload that logo. Try another image.')),
  })
  // Falsy when no payload can be built from the draft, which is what blocks the first step and the
  // save. The fallback caption goes into the payload only, so the input stays empty and shows its
  // placeholder. It is translated here, so the saved caption is in the language of the person
  // editing.
  const payload = buildQrCodePayload({ ...draft, label: draft.label.trim() || t('Scan me') })
  const { Body } = STEPS[step] ?? STEPS[0]
  // There are three cases: a blank link shows the hint, a link that gives no payload shows the
  // code drawn from the raw draft, and a usable link shows exactly what would be saved.
  const preview = draft.url.trim() ? (
    <QrCodeRenderer {...previewProps('qr_code', payload ?? draft)} />
  ) : (
    <p className="grid size-full place-items-center p-6 text-center text-sm text-muted-foreground">
      {t('Add a link to preview the QR code.')}
    </p>
  )
  // Only the first step waits for a payload, since the link is entered there, while a logo upload
  // blocks every step. onSave tests the payload again and shows a message in place of saving when
  // there is none.
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit QR Code') : t('Create QR Code')}
      icon={QrCode}
      accentColor="#14b8a6"
      steps={translateLabels(t, STEPS)}
      canProceed={(step > 0 || !!payload) && !logoUpload.isUploading}
      preview={preview}
      previewMode="raw"
      onSave={() =>
        payload
          ? editor.save(payload)
          : setError(text('Add a valid link so the QR code has somewhere to send viewers.'))
      }
    >
      <Body draft={draft} patch={patch} logoUpload={logoUpload} />
    </ElementWizardShell>
  )
}
