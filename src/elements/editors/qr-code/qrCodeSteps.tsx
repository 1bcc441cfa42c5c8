/*
 * Holds the three step bodies of the QR code editor, for link, look and placement. They share one
 * set of props and keep no draft of their own: each change goes up through patch and comes back as
 * a new draft. The logo upload is also passed in, so its progress outlives the step that shows it.
 */
import { ImagePlus, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { normalizeQrDestination, type QrCodeDraft } from '@/elements/records/qrCode'
import { WEB_ADDRESS_HINT } from '@/lib/forms/fieldChecks'
import { text, useTranslation } from '@/lib/language/translate'
import {
  ColorInputField,
  EditorSection,
  ElementOptionCard,
  OptionCardGroup,
  SettingToggleRow,
} from '../shared/controls'
import { useFileChooser } from '../shared/files/useFileChooser'
import type { FileUpload } from '../shared/files/useFileUpload'
import { translateLabels } from '../shared/translateLabels'

const SIZES = [
  { value: 'small', label: text('Small'), description: text('Stays out of the way') },
  { value: 'medium', label: text('Medium'), description: text('Easy to scan') },
  { value: 'large', label: text('Large'), description: text('Scans from across a room') },
] as const
/**
 * The order is the order on screen, row by row, and the grid in PlacementStep relies on it:
 * 'middle-right' must stay fifth, because the fifth card is the one moved to the third column.
 */
const POSITIONS = [
  { value: 'top-left', label: text('Top Left') },
  { value: 'top-center', label: text('Top Center') },
  { value: 'top-right', label: text('Top Right') },
  { value: 'middle-left', label: text('Middle Left') },
  { value: 'middle-right', label: text('Middle Right') },
  { value: 'bottom-left', label: text('Bottom Left') },
  { value: 'bottom-center', label: text('Bottom Center') },
  { value: 'bottom-right', label: text('Bottom Right') },
] as const

/**
 * The same props go to each step, so the editor can render whichever is current without knowing
 * it; a step takes only what it uses.
 */
interface StepProps {
  draft: QrCodeDraft
  /**
   * Takes just the changed fields, so a step cannot reset a field it does not show.
   */
  patch: (fields: Partial<QrCodeDraft>) => void
  logoUpload: FileUpload
}

export function LinkStep({ draft, patch }: StepProps) {
  const t = useTranslation()
  // The normalized link is only for the help text and the check. The draft keeps what was typed,
  // since rewriting it during typing would change the text under the cursor.
  const url = normalizeQrDestination(draft.url)
  // An empty field is not an error yet: '' and '   ' keep the neutral help, while text that cannot
  // be normalized is rejected.
  const isRejected = !url && draft.url.trim() !== ''
  const help = url
    ? t('Will scan to {url}', { url })
    : t('Paste the page, checkout, form, calendar, or resource viewers should open.')
  // The spread passes either an error or a help text, not both. With a usable link the help shows
  // the normalized address, so it can be compared with what was typed.
  return (
    <>
      <TextField
        label={t('Destination link')}
        placeholder="https://example.com/offer"
        className="wrap-anywhere"
        inputMode="url"
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first field
        autoFocus
        {...(isRejected ? { error: t(WEB_ADDRESS_HINT) } : { help })}
        value={draft.url}
        onChange={(typed) => patch({ url: typed })}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          label={t('Element name')}
          placeholder={t('QR Code')}
          maxLength={100}
          value={draft.name}
          onChange={(name) => patch({ name })}
        />
        <TextField
          label={t('Caption')}
          placeholder={t('Scan me')}
          maxLength={100}
          value={draft.label}
          onChange={(label) => patch({ label })}
        />
      </div>
    </>
  )
}

/**
 * Shows one of two faces depending on logoUrl: the current logo with a remove button, or the
 * upload button. A finished upload fills logoUrl through the editor and thereby switches the face.
 */
function LogoField({ draft, patch, logoUpload }: StepProps) {
  const t = useTranslation()
  // Created before the early return below, because hooks must run in the same order on every
  // render. The upload itself is handed over as the chooser's options.
  const chooser = useFileChooser(logoUpload, ([file]) => void logoUpload.upload(file))
  if (draft.logoUrl) {
    // Removing sets the address to an empty text, which brings the upload button back. To replace
    // a logo, it is removed first.
    return (
      <div className="flex items-center gap-3 rounded-xl border p-3">
        <img
          src={draft.logoUrl}
          alt={t('QR logo')}
          className="size-10 rounded-lg bg-white object-contain p-1"
        />
        <div className="flex-1">
          <p className="text-sm font-medium">{t('Logo added')}</p>
          <p className="text-xs text-muted-foreground">{t('It will sit in the QR center.')}</p>
        </div>
        <Button
          size="icon"
          variant="ghost"
          aria-label={t('Remove QR logo')}
          onClick={() => patch({ logoUrl: '' })}
        >
          <X aria-hidden />
        </Button>
      </div>
    )
  }
  // The button is disabled while an upload runs, so a second logo cannot be chosen from here until
  // the first has ended. The spinner and text follow the same flag.
  return (
    <>
      {chooser.input}
      <Button
        variant="outline"
        className="h-16 rounded-xl border-dashed"
        disabled={logoUpload.isUploading}
        onClick={chooser.open}
      >
        {logoUpload.isUploading ? <Spinner /> : <ImagePlus aria-hidden />}
        {logoUpload.isUploading ? t('Uploading logo...') : t('Upload optional center logo')}
      </Button>
    </>
  )
}

/**
 * Keeps the props whole, because LogoField needs the upload as well as the draft and patch.
 */
export function LookStep(props: StepProps) {
  const t = useTranslation()
  const { draft, patch } = props
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-2">
        <ColorInputField
          label={t('Code color')}
          pickerLabel={t('QR code color')}
          value={draft.qrColor}
          onChange={(qrColor) => patch({ qrColor })}
        />
        <ColorInputField
          label={t('Card background')}
          pickerLabel={t('QR card background color')}
          value={draft.qrBgColor}
          onChange={(qrBgColor) => patch({ qrBgColor })}
        />
      </div>
      <EditorSection title={t('Center logo')}>
        <LogoField {...props} />
      </EditorSection>
      <OptionCardGroup
        label={t('Size')}
        columns={3}
        value={draft.size}
        options={translateLabels(t, SIZES)}
        onChange={(size) => patch({ size })}
      />
    </>
  )
}

/**
 * Any frame style other than 'flat' shows as glass, so an unfamiliar stored value appears switched
 * on. It stays as stored until the switch is used, which writes 'glass' or 'flat'.
 */
export function PlacementStep({ draft, patch }: StepProps) {
  const t = useTranslation()
  // Eight cards fill a grid of three columns: 1 to 3 make the top row, 4 starts the middle row, 5
  // is pushed to column three, and 6 to 8 make the bottom row. Without that push, 'middle-right'
  // would land in the center and the bottom row would shift by one.
  return (
    <>
      <EditorSection title={t('Position on stream')}>
        {/* The middle of the grid stays free: a code never stands in the middle of the stage. */}
        <div className="grid grid-cols-3 gap-2 *:justify-center *:text-center *:nth-5:col-start-3">
          {POSITIONS.map(({ value, label }) => (
            <ElementOptionCard
              key={value}
              label={t(label)}
              active={value === draft.position}
              onClick={() => patch({ position: value })}
            />
          ))}
        </div>
      </EditorSection>
      <div className="grid gap-2">
        <SettingToggleRow
          label={t('Show caption')}
          description={t('Adds the little pill below the code.')}
          checked={draft.showLabel}
          onCheckedChange={(showLabel) => patch({ showLabel })}
        />
        <SettingToggleRow
          label={t('Glass frame')}
          description={t('Keeps it feeling like a live overlay.')}
          checked={draft.frameStyle !== 'flat'}
          onCheckedChange={(isGlass) => patch({ frameStyle: isGlass ? 'glass' : 'flat' })}
        />
      </div>
    </>
  )
}
