/*
 * Draws three of the steps of the lead form wizard and judges the addresses typed into them. The
 * steps keep no draft of their own: they read `draft` and send each change back through `patch`
 * for top-level fields or `patchGroup` for one nested group, and the new draft then comes down
 * again as props. `addressFaults` is shared with the modal, so the message under an address field
 * and the check before saving follow the same rules for the download, redirect and webhook
 * addresses. The picture upload is started here, but its result is written to the draft by the
 * owner of `imageUpload`.
 */
import { CalendarDays, Download, ListChecks, Mail, MessageSquare, MonitorPlay, Upload } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { isWebAddress } from '@/lib/links/parseUrl'
import type { LeadCapturePayload } from '../../records/lead-form/leadCapture'
import { applyLeadCaptureTemplate } from '../../records/lead-form/leadCaptureTemplates'
import { sanitizeRedirectUrl } from '../../selling/sanitizeRedirectUrl'
import {
  ColorInputField,
  type EditorOption,
  NumberField,
  OptionCardGroup,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '../shared/controls'
import { PictureField } from '../shared/files/PictureField'
import { useFileChooser } from '../shared/files/useFileChooser'
import type { FileUpload } from '../shared/files/useFileUpload'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

/**
 * What a step body receives: the draft editor, plus the upload that the modal creates once for the
 * whole wizard.
 */
export type LeadStepProps = ElementDraft<LeadCapturePayload> & { imageUpload: FileUpload }

/**
 * The values are stored as the form's `type`. `lead_magnet` and `calendar_booking` are also
 * compared by name in `addressFaults` and in the steps, so renaming one here means renaming it
 * there.
 */
const TYPES = [
  { value: 'email_capture', label: text('Email capture'), icon: Mail },
  { value: 'lead_magnet', label: text('Free download'), icon: Download },
  { value: 'calendar_booking', label: text('Book a call'), icon: CalendarDays },
  { value: 'replay_upsell', label: text('Replay access'), icon: MonitorPlay },
  { value: 'sms_optin', label: text('Text updates'), icon: MessageSquare },
  { value: 'custom_form', label: text('Custom form'), icon: ListChecks },
]
const WIDTHS: EditorOption<string>[] = [
  { value: 'small', label: text('Small') },
  { value: 'medium', label: text('Medium') },
  { value: 'large', label: text('Large') },
]
const PADDINGS: EditorOption<string>[] = [
  { value: 'compact', label: text('Compact') },
  { value: 'comfortable', label: text('Comfortable') },
  { value: 'spacious', label: text('Spacious') },
]
/**
 * Pairs of a `branding` field and its label. `LookStep` uses the first item both to read and to
 * patch, so it must be a real field name, which `as const` lets the type checker verify.
 */
const COLORS = [
  ['primaryColor', text('Primary color')],
  ['buttonColor', text('Button color')],
  ['backgroundColor', text('Background color')],
] as const
/**
 * The same idea for `display` fields, with the choices as a third item. Fields and buttons share
 * one set of paddings, while the form itself has widths.
 */
const SIZES = [
  ['size', text('Width'), WIDTHS],
  ['fieldSize', text('Fields'), PADDINGS],
  ['buttonSize', text('Button'), PADDINGS],
] as const

/** For each optional address of a form: why it cannot be used, or nothing. */
export function addressFaults({ type, formConfig, consent, submitBehavior }: LeadCapturePayload) {
  // An address that is empty or only spaces has no fault, which keeps these fields optional: '   '
  // trims to '' and the answer is ''. Anything else goes untrimmed to the check, which is
  // `isWebAddress` unless another one is passed.
  const faultOf = (address = '', isUsable: (address: string) => unknown = isWebAddress) =>
    address.trim() && !isUsable(address) ? text('Please enter an HTTP or HTTPS URL.') : ''
  // An address counts only while its part of the form is in use. A download address left over
  // after a switch to `email_capture` therefore cannot block saving, nor can a privacy address
  // while consent is off. Redirect and webhook apply to every type, and the redirect has its own
  // check, whose truthy result means usable.
  return {
    booking: type === 'calendar_booking' ? faultOf(formConfig.calendarUrl) : '',
    download: type === 'lead_magnet' ? faultOf(formConfig.downloadUrl) : '',
    privacy: consent.enabled ? faultOf(consent.privacyPolicyUrl) : '',
    redirect: faultOf(submitBehavior.redirectUrl, sanitizeRedirectUrl),
    webhook: faultOf(submitBehavior.webhookUrl),
  }
}

interface AddressFieldProps {
  label: string
  help?: string
  /**
   * A message not yet translated, as `addressFaults` returns it; `label` and `help` arrive already
   * translated.
   */
  fault?: string
  value?: string
  onChange: (address: string) => void
}

/**
 * An address that was never set is shown as an empty string. An empty `fault` skips the
 * translation and is passed on as it is, so it stays falsy as the error.
 */
export function AddressField({ fault, value = '', ...field }: AddressFieldProps) {
  const t = useTranslation()
  return (
    <TextField {...field} inputMode="url" placeholder="https://" error={fault && t(fault)} value={value} />
  )
}

/**
 * Edits the template, the wording and the one address that the chosen template needs. A new
 * template sets `type` and `formConfig` in a single patch, so the two cannot disagree in between;
 * `applyLeadCaptureTemplate` gets the old and the new type along with the current wording.
 */
export function FormStep({ draft, patch, patchGroup }: LeadStepProps) {
  const t = useTranslation()
  const { formConfig: form } = draft
  // Called as a plain function, not used as a component. A component defined inside the render
  // would be a new type each time, so React would remount the input and the focus would be lost on
  // every key.
  const wording = (field: 'headline' | 'subheadline' | 'buttonText', label: string) => (
    <TextField
      label={label}
      maxLength={200}
      value={form[field]}
      onChange={(typed) => patchGroup('formConfig', { [field]: typed })}
    />
  )
  // The library name shows the headline as its placeholder because saving falls back to the
  // headline when the name is blank. Typing a booking address also sets `calendar_source` to
  // `external_url`, so the address and its source change together.
  return (
    <>
      <OptionCardGroup
        label={t('Template')}
        columns={3}
        options={translateLabels(t, TYPES)}
        value={draft.type}
        onChange={(type) => patch({ type, formConfig: applyLeadCaptureTemplate(form, draft.type, type, t) })}
      />
      {wording('headline', t('Headline'))}
      {wording('subheadline', t('Subheadline'))}
      <div className="grid gap-4 sm:grid-cols-2">
        {wording('buttonText', t('Button text'))}
        <TextField
          label={t('Name in your library')}
          placeholder={form.headline}
          maxLength={120}
          value={draft.name}
          onChange={(name) => patch({ name })}
        />
      </div>
      {draft.type === 'lead_magnet' && (
        <AddressField
          label={t('Download address')}
          fault={addressFaults(draft).download}
          value={form.downloadUrl}
          onChange={(downloadUrl) => patchGroup('formConfig', { downloadUrl })}
        />
      )}
      {draft.type === 'calendar_booking' && (
        <AddressField
          label={t('Booking page')}
          fault={addressFaults(draft).booking}
          value={form.calendarUrl}
          onChange={(calendarUrl) =>
            patchGroup('formConfig', { calendarUrl, calendar_source: 'external_url' })
          }
        />
      )}
    </>
  )
}

/**
 * Offers to upload, replace or remove the picture. Removing it sets the address to an empty
 * string, which hides the button and the height slider, while the chosen height stays in `display`
 * for the next picture. The slider runs from 80 to 320 in steps of 8, so the ends of the range lie
 * on a step.
 */
function FeaturedImage({ draft: { branding, display }, patchGroup, imageUpload }: LeadStepProps) {
  const t = useTranslation()
  // Only the first chosen file is uploaded. The promise is dropped on purpose: the new address and
  // any error come back through the callbacks given to `useFileUpload` in the modal.
  const chooser = useFileChooser(imageUpload, ([file]) => void imageUpload.upload(file))
  return (
    <>
      <div className="flex flex-wrap items-center gap-2 rounded-xl border px-3.5 py-2.5">
        <div className="flex-1">
          <p className="text-sm font-medium">{t('Featured image')}</p>
          <p className="text-xs text-muted-foreground">{t('JPG, PNG or GIF, up to 10 MB')}</p>
        </div>
        {chooser.input}
        {branding.imageUrl && (
          <Button variant="ghost" onClick={() => patchGroup('branding', { imageUrl: '' })}>
            {t('Remove')}
          </Button>
        )}
        <Button variant="outline" disabled={imageUpload.isUploading} onClick={chooser.open}>
          {imageUpload.isUploading ? <Spinner /> : <Upload aria-hidden />}
          {t('Upload')}
        </Button>
      </div>
      {branding.imageUrl && (
        <SettingSliderRow
          label={t('Image height')}
          unit=" px"
          min={80}
          max={320}
          step={8}
          value={display.imageHeight}
          onChange={(imageHeight) => patchGroup('display', { imageHeight })}
        />
      )}
    </>
  )
}

/**
 * Edits `branding` and `display`. A colour that is not set shows the primary colour without
 * storing it: with an empty `buttonColor` and a primary of #112233 the button field shows #112233,
 * and it follows the primary until a colour of its own is picked.
 */
export function LookStep(editor: LeadStepProps) {
  const t = useTranslation()
  const { branding, display } = editor.draft
  const { patchGroup } = editor
  // The picture block gets the whole editor because it needs `imageUpload` as well as the draft.
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-3">
        {COLORS.map(([field, label]) => (
          <ColorInputField
            key={field}
            label={t(label)}
            value={branding[field] || branding.primaryColor}
            onChange={(color) => patchGroup('branding', { [field]: color })}
          />
        ))}
        {SIZES.map(([field, label, options]) => (
          <SelectField
            key={field}
            label={t(label)}
            options={translateLabels(t, options)}
            value={display[field]}
            onChange={(size) => patchGroup('display', { [field]: size })}
          />
        ))}
      </div>
      <SettingSliderRow
        label={t('Corner radius')}
        unit=" px"
        min={0}
        max={40}
        value={display.cornerRadius}
        onChange={(cornerRadius) => patchGroup('display', { cornerRadius })}
      />
      <FeaturedImage {...editor} />
      <PictureField
        label={t('Logo')}
        value={branding.logoUrl}
        onChange={(logoUrl) => patchGroup('branding', { logoUrl })}
      />
    </>
  )
}

/**
 * Edits what happens once the form is sent. The delay can be set from 1 to 60 seconds and is
 * disabled while there is no page to open. The download switch appears for `lead_magnet` alone,
 * the same condition under which `FormStep` asks for the download address.
 */
export function AfterStep({ draft, patchGroup }: LeadStepProps) {
  const t = useTranslation()
  const { submitBehavior: after } = draft
  // Worked out again from the draft on each render, so a message goes away as soon as the address
  // is mended.
  const faults = addressFaults(draft)
  // Takes just the changed fields, so a step control never has to pass on the rest of
  // `submitBehavior`.
  const change = (fields: Partial<typeof after>) => patchGroup('submitBehavior', fields)
  return (
    <>
      <TextField
        label={t('Success message')}
        placeholder={t("Thanks! We'll be in touch soon.")}
        maxLength={300}
        value={after.successMessage}
        onChange={(successMessage) => change({ successMessage })}
      />
      <div className="grid gap-4 sm:grid-cols-[1fr_8rem]">
        <AddressField
          label={t('Then open this page')}
          help={t('Optional. It opens in a new tab.')}
          fault={faults.redirect}
          value={after.redirectUrl}
          onChange={(redirectUrl) => change({ redirectUrl })}
        />
        <NumberField
          label={t('Delay')}
          unit="s"
          min={1}
          max={60}
          disabled={!after.redirectUrl}
          value={after.redirectDelay}
          onChange={(redirectDelay) => change({ redirectDelay })}
        />
      </div>
      {draft.type === 'lead_magnet' && (
        <SettingToggleRow
          label={t('Start the download right away')}
          checked={after.downloadTrigger}
          onCheckedChange={(downloadTrigger) => change({ downloadTrigger })}
        />
      )}
      <SettingToggleRow
        label={t('Close the form after sending')}
        checked={after.closeFormOnSubmit}
        onCheckedChange={(closeFormOnSubmit) => change({ closeFormOnSubmit })}
      />
      <AddressField
        label={t('Webhook')}
        help={t('Optional. Each lead is posted here. Guests never see this address.')}
        fault={faults.webhook}
        value={after.webhookUrl}
        onChange={(webhookUrl) => change({ webhookUrl })}
      />
    </>
  )
}
