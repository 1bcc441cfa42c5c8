/*
 * Lets an agency edit its name, support email, brand images, colours and font, with a preview
 * beside the form. All editors work on one settings group, which holds the unsaved values, finds
 * faults and sends the save. The preview reads those same values, so an edit shows before it is
 * saved. Image uploads have their own busy state and error, which the page combines with those of
 * the form.
 */
import { Check, Globe, RotateCcw } from 'lucide-react'
import { AGENCY_FONTS } from '@protocol/partners/agency'
import { Form } from '@/components/forms/Form'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { AGENCY_BRAND_COLOR_DEFAULTS, normalizeAgencyColor } from '@/lib/agency/agencyBrand'
import { text, useTranslation } from '@/lib/language/translate'
import { useGoogleFonts } from '@/lib/look/webFonts'
import type { AgencyPageProps } from '../../agencyTabs'
import { normalizeAgencyBranding } from '../../records/agencyRecords'
import { fontStackOf } from '../../records/brandLook'
import { type SettingsGroup, useSettingsGroup } from '../../shell/formParts'
import { AgencyButton, AgencyPageHeader, AgencySection, TwoLines } from '../../shell/pageParts'
import { BrandAssetSlots, useBrandUpload } from './BrandAssetSlots'
import { type BrandForm, brandFormOf, brandRequestOf, COLOR_ROWS, findBrandFault } from './brandForm'
import { BrandPreview } from './BrandPreview'

/**
 * The save button sits in the page header, outside the form element, and submits it through this
 * id. The button and the form must use the same value.
 */
const FORM_ID = 'agency-branding'

interface GroupProps {
  group: SettingsGroup<BrandForm>
}

/**
 * Edits one colour in two ways, through a transparent native picker laid over the swatch and
 * through a text input. Both write to the same field, so each follows the other.
 */
function ColorRow({ group, name, label, hint }: GroupProps & (typeof COLOR_ROWS)[number]) {
  const t = useTranslation()
  const { value, error, onChange } = group.field(name)
  // Falsy while the text is not a color. On leaving the input, a usable spelling is replaced by
  // its normalized form, and the comparison there avoids a change when nothing differs.
  const typed = normalizeAgencyColor(value)
  // A native color picker cannot hold half-typed text, so the swatch and the picker show this
  // color's default until the text is usable. The text input keeps showing what was typed.
  const usable = typed || AGENCY_BRAND_COLOR_DEFAULTS[name]
  return (
    <div className="grid grid-cols-[auto_1fr_7rem] items-center gap-x-3 gap-y-1 text-sm">
      <span
        className="relative size-10 rounded-lg border border-input has-focus-visible:outline-2"
        style={{ background: usable }}
      >
        <input
          type="color"
          aria-label={t('Pick {value}', { value: t(label) })}
          className="size-full cursor-pointer opacity-0"
          value={usable}
          onChange={(event) => onChange(event.target.value)}
        />
      </span>
      <TwoLines first={t(label)} second={t(hint)} />
      <Input
        {...{ name, value }}
        aria-label={t(label)}
        aria-invalid={Boolean(error)}
        spellCheck={false}
        className="font-mono"
        onChange={(event) => onChange(event.target.value)}
        // What is no color stays as typed, and the save says so.
        onBlur={() => typed && typed !== value && onChange(typed)}
      />
      {error && <FieldErrorText className="col-span-full">{error}</FieldErrorText>}
    </div>
  )
}

/**
 * Offers the fonts as pressable buttons, each drawn in its own typeface. A click edits only the
 * font in the group, and the pressed state and check mark are read back from there.
 */
function FontChoice({ group }: GroupProps) {
  const t = useTranslation()
  // The whole list is requested, not just the chosen font, because each button previews its own.
  useGoogleFonts(AGENCY_FONTS)
  return (
    <div className="grid gap-2 @md:grid-cols-2">
      {AGENCY_FONTS.map((fontFamily) => (
        <AgencyButton
          key={fontFamily}
          wrap
          className="justify-between py-3 text-left aria-pressed:border-primary aria-pressed:bg-primary/12"
          style={{ fontFamily: fontStackOf(fontFamily) }}
          aria-pressed={fontFamily === group.values.fontFamily}
          onClick={() => group.edit({ fontFamily })}
        >
          <TwoLines first={fontFamily} second={t('The quick brown fox')} />
          {fontFamily === group.values.fontFamily && <Check aria-hidden className="text-primary" />}
        </AgencyButton>
      ))}
    </div>
  )
}

/**
 * Creates the group and the upload once and passes them down, so that the fields, image slots,
 * preview and header buttons share one state.
 */
export default function AgencyBrandingPage({ overview, onTabChange }: AgencyPageProps) {
  const t = useTranslation()
  // The saved values come from the normalized overview, and the form is compared with and reset to
  // them.
  const group = useSettingsGroup({
    saved: brandFormOf(normalizeAgencyBranding(overview)),
    findFault: findBrandFault,
    // Only the second argument is used, so the request is built from the changes and not from the
    // full form.
    toRequest: (_, changes) => brandRequestOf(changes),
    done: text('Branding saved.'),
    failed: text('Could not save branding.'),
  })
  const upload = useBrandUpload(group)
  // Saving and uploading both block Reset and Save, so neither can be pressed while an image is
  // still on its way.
  const isBusy = group.form.isBusy || upload.isBusy
  // The upload keeps its own error, so dropping the edits is paired with clearing that message.
  function reset() {
    upload.clearError()
    group.discard()
  }
  // The change handler on the grid relies on React change events bubbling up: typing in a field
  // inside it clears an old upload error. Font buttons work by click and raise no such event.
  return (
    <>
      <AgencyPageHeader
        title={t('Branding')}
        subtitle={t("Customize your portal's look and feel")}
        actions={
          <>
            {group.isChanged && (
              <AgencyButton variant="ghost" icon={RotateCcw} disabled={isBusy} onClick={reset}>
                {t('Reset')}
              </AgencyButton>
            )}
            <AgencyButton icon={Globe} onClick={() => onTabChange('settings')}>
              {t('Configure Domain')}
            </AgencyButton>
            <AgencyButton
              type="submit"
              form={FORM_ID}
              variant="default"
              disabled={isBusy || !group.isChanged}
            >
              {group.form.isBusy ? t('Saving...') : t('Save Branding')}
            </AgencyButton>
          </>
        }
      />
      <Form form={group.form} id={FORM_ID} className="gap-6" onSubmit={group.submit}>
        {group.success}
        <div className="grid items-start gap-6 @4xl:grid-cols-[7fr_5fr]" onChange={upload.clearError}>
          <div className="flex min-w-0 flex-col gap-6">
            <AgencySection title={t('Company Identity')}>
              <div className="grid gap-4 @xl:grid-cols-2">
                <BrandAssetSlots group={group} upload={upload} />
                <TextField label={t('Company Name')} maxLength={120} {...group.field('companyName')} />
                <TextField label={t('Support Email')} type="email" {...group.field('supportEmail')} />
              </div>
            </AgencySection>
            <AgencySection title={t('Brand Colors')}>
              {COLOR_ROWS.map((row) => (
                <ColorRow key={row.name} group={group} {...row} />
              ))}
            </AgencySection>
            <AgencySection title={t('Typography')}>
              <FontChoice group={group} />
            </AgencySection>
          </div>
          <BrandPreview form={group.values} overview={overview} />
        </div>
      </Form>
    </>
  )
}
