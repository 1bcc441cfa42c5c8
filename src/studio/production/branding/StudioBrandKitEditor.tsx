/*
 * Draws the form for a room's branding without keeping a copy of it: values come in through
 * `branding`, and each edit leaves at once as a small set of changed fields through `onChange`.
 * useControls ties inputs to single fields, and the sections are put together from those.
 * KitChoice is the exception, since choosing a kit sends what brandingOfChosenKit returns. Fields
 * that don't apply to the current choices are hidden, not reset.
 */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { TextField } from '@/components/ui/TextField'
import {
  type Choices,
  fontOptions,
  FRAME_STYLES,
  LOWER_THIRD_TEMPLATES,
  optionsOf,
} from '@/dashboard/brand-kits/brandChoices'
import {
  ColorSwatchInput,
  SelectField,
  SettingSliderRow,
  SettingToggleRow,
} from '@/elements/editors/shared/controls'
import { PictureField } from '@/elements/editors/shared/files/PictureField'
import { useBrandKits } from '@/elements/editors/wizard/useBrandKits'
import { text, useTranslation } from '@/lib/language/translate'
import { brandingOfChosenKit, type StageBranding } from '@/stage/rules/branding/liveBranding'
import { HostLowerThird } from '@/stage/tile/HostLowerThird'
import { BackgroundSection } from './BackgroundSection'

/**
 * The contract shared by all sections: the owner merges what onChange hands over and passes the
 * new branding back in. An input whose change isn't merged keeps showing the old value.
 */
export interface BrandingProps {
  branding: StageBranding
  /** Takes the changed fields. */
  onChange: (fields: Partial<StageBranding>) => void
}

/**
 * The names of the brand's fields whose type fits Value. Each field maps to its own name or to
 * never, and indexing by all keys turns that into a union in which never vanishes. So `toggle`
 * accepts frameShadow, but a field holding a number doesn't compile there.
 */
type FieldOf<Value> = {
  [Name in keyof StageBranding]: StageBranding[Name] extends Value ? Name : never
}[keyof StageBranding]

const LOGO_CORNERS: Choices = { 'top-left': text('Top left'), 'top-right': text('Top right') }
const SHAPES: Choices = {
  minimal: text('Minimal'),
  classic: text('Classic'),
  bubble: text('Bubble'),
  block: text('Block'),
}
const ENTRANCES: Choices = {
  none: text('None'),
  fade: text('Fade'),
  'slide-left': text('Slide left'),
  'slide-right': text('Slide right'),
  'slide-up': text('Slide up'),
  bounce: text('Bounce'),
}

/** Controls that are each tied to one field of the brand. */
function useControls({ branding, onChange }: BrandingProps) {
  const t = useTranslation()
  // Returns the props that a field control takes, ready to spread. Name is generic so that value
  // and handler keep the type of that one field: `tied('logoSize', …)` gives a number in and takes
  // a number back.
  const tied = <Name extends keyof StageBranding>(name: Name, label: string) => ({
    label,
    value: branding[name],
    // The computed key makes a change of a single field, for example { logoSize: 48 }, so other
    // fields aren't overwritten with values from this render.
    onChange: (value: StageBranding[Name]) => onChange({ [name]: value }),
  })
  return {
    t,
    tied,
    color: (name: FieldOf<string>, label: string) => (
      <div className="flex items-center justify-between gap-3 text-sm font-medium">
        {label}
        <ColorSwatchInput {...tied(name, label)} />
      </div>
    ),
    choice: (name: FieldOf<string>, label: string, choices: Choices) => (
      <SelectField {...tied(name, label)} options={optionsOf(t, choices)} />
    ),
    // Doesn't spread `tied`, because the toggle row names its props `checked` and
    // `onCheckedChange`.
    toggle: (name: FieldOf<boolean>, label: string) => (
      <SettingToggleRow
        label={label}
        checked={branding[name]}
        onCheckedChange={(isOn) => onChange({ [name]: isOn })}
      />
    ),
  }
}

/**
 * The browser opens and closes the details element itself; isOpen only sets how it starts. React
 * leaves the attribute alone while the prop stays the same, so a new render doesn't undo a click.
 * The children stay mounted while closed, which keeps a half-typed background description.
 */
const Section = ({ title, isOpen, children }: { title: string; isOpen?: boolean; children: ReactNode }) => (
  <details open={isOpen} className="group shrink-0 rounded-xl border bg-card">
    <summary className="focus-ring flex min-h-11 cursor-pointer list-none items-center justify-between rounded-xl px-3 text-sm font-semibold">
      {title}
      <ChevronDown
        aria-hidden
        className="size-4 text-muted-foreground transition-transform group-open:rotate-180"
      />
    </summary>
    <div className="flex flex-col gap-4 border-t p-3">{children}</div>
  </details>
)

/**
 * Offers the stored kits plus the standard look. Without data the list defaults to empty, so the
 * field is absent until kits arrive as well as when there are none.
 */
function KitChoice({ branding, onChange }: BrandingProps) {
  const t = useTranslation()
  const { data: kits = [] } = useBrandKits({ refetchOnWindowFocus: 'always' })
  if (kits.length === 0) return null
  const options = kits.map((kit) => {
    const name = kit.name || t('Unnamed Kit')
    return { value: kit.id, label: kit.is_default ? t('{name} (Default)', { name }) : name }
  })
  // The stored id may belong to a kit that isn't in the list. Nothing is found then, and the field
  // falls back to 'none' instead of holding a value without an option.
  const chosen = kits.find(({ id }) => id === branding.brandKitId)
  // 'none' is not a kit's id, so the search in onChange yields undefined, and that is how
  // brandingOfChosenKit learns of the standard look. It also gets the current branding to work
  // from.
  return (
    <SelectField
      label={t('Brand Kit')}
      value={chosen?.id ?? 'none'}
      options={[{ value: 'none', label: t('Standard look') }, ...options]}
      onChange={(id) =>
        onChange(
          brandingOfChosenKit(
            kits.find((kit) => kit.id === id),
            branding,
          ),
        )
      }
    />
  )
}

function FrameSection(props: BrandingProps) {
  const { t, tied, color, choice, toggle } = useControls(props)
  const { frame } = props.branding
  // The frame decides which fields follow: 'gradient' shows two colors and the width, 'none' shows
  // neither color nor width, and other styles show one border color and the width. Circle is added
  // to a copy, so the shared FRAME_STYLES stays unchanged.
  return (
    <>
      {choice('frame', t('Frame style'), { ...FRAME_STYLES, circle: text('Circle') })}
      {frame === 'gradient' && color('gradientColor1', t('First color'))}
      {frame === 'gradient' && color('gradientColor2', t('Second color'))}
      {frame !== 'gradient' && frame !== 'none' && color('frameColor', t('Border color'))}
      {frame !== 'none' && (
        <SettingSliderRow {...tied('frameBorderWidth', t('Border width'))} min={1} max={10} unit=" px" />
      )}
      {toggle('frameShadow', t('Shadow'))}
      {toggle('hideParticipantNames', t('Hide participant names'))}
    </>
  )
}

function LogoSection({ canUpload, ...props }: BrandingProps & { canUpload: boolean }) {
  const { t, tied, choice, toggle } = useControls(props)
  const { branding, onChange } = props
  // A new logo is switched on along with its address, even if the old one was hidden, and removing
  // it sends an empty address with showLogo false. Position and size aren't part of that change,
  // so they survive until the next logo. The watermark has only a switch here, shown when the
  // branding already has a picture for it.
  return (
    <>
      <PictureField
        goesOnUnseen
        canUpload={canUpload}
        label={t('Logo')}
        failed={text('Failed to upload logo. Please try again.')}
        value={branding.logoUrl}
        onChange={(logoUrl) => onChange({ logoUrl, showLogo: logoUrl !== '' })}
      />
      {branding.logoUrl && (
        <>
          {toggle('showLogo', t('Show logo'))}
          {choice('logoPosition', t('Position'), LOGO_CORNERS)}
          <SettingSliderRow {...tied('logoSize', t('Size'))} min={24} max={120} step={4} unit=" px" />
        </>
      )}
      {branding.watermarkUrl && toggle('watermarkEnabled', t('Watermark'))}
    </>
  )
}

function LowerThirdSection(props: BrandingProps) {
  const { t, tied, color, choice, toggle } = useControls(props)
  const { branding } = props
  // The preview gets a copy of the branding, so the placeholder name is drawn but never passed to
  // onChange. The shape can be chosen as soon as either background or border is on.
  return (
    <>
      <div className="dark flex h-24 items-end overflow-hidden rounded-lg bg-stage-tile p-3">
        <HostLowerThird
          branding={{ ...branding, lowerThirdName: branding.lowerThirdName || t('Your Name') }}
        />
      </div>
      {toggle('showLowerThird', t('Show lower third'))}
      <TextField {...tied('lowerThirdName', t('Name'))} maxLength={80} />
      <TextField {...tied('lowerThirdTitle', t('Title'))} maxLength={80} />
      {choice('lowerThirdTemplate', t('Template'), LOWER_THIRD_TEMPLATES)}
      {choice('lowerThirdAnimation', t('Entrance'), ENTRANCES)}
      {color('lowerThirdTextColor', t('Name color'))}
      {color('lowerThirdTitleColor', t('Title color'))}
      {toggle('lowerThirdBackground', t('Background'))}
      {branding.lowerThirdBackground && color('lowerThirdBgColor', t('Background color'))}
      {toggle('lowerThirdBorder', t('Border'))}
      {branding.lowerThirdBorder && color('lowerThirdBorderColor', t('Border color'))}
      {(branding.lowerThirdBackground || branding.lowerThirdBorder) &&
        choice('lowerThirdShape', t('Shape'), SHAPES)}
      {toggle('lowerThirdUnderline', t('Underline'))}
    </>
  )
}

interface StudioBrandKitEditorProps extends BrandingProps {
  canUpload: boolean
  /** The room that keeps generated backgrounds; null for a host who may not add to its pictures. */
  roomId: string | null
}

/** The look of a running room: a stored kit to start from, and every part of it by hand. */
export function StudioBrandKitEditor({ canUpload, roomId, ...props }: StudioBrandKitEditorProps) {
  // canUpload and roomId are taken out of the props first, so `props` holds just the branding and
  // its handler, and the two extras go only to the sections that need them.
  const { t, tied, color } = useControls(props)
  return (
    <div className="flex flex-col gap-3 overflow-y-auto p-3">
      <KitChoice {...props} />
      <Section isOpen title={t('Colors and font')}>
        {color('primaryColor', t('Primary'))}
        {color('accentColor', t('Accent'))}
        {color('backgroundColor', t('Background'))}
        <SelectField {...tied('font', t('Font'))} options={fontOptions(props.branding.font)} />
      </Section>
      <Section title={t('Frames')}>
        <FrameSection {...props} />
      </Section>
      <Section title={t('Logo')}>
        <LogoSection {...props} canUpload={canUpload} />
      </Section>
      <Section title={t('Stage background')}>
        <BackgroundSection {...props} roomId={roomId} />
      </Section>
      <Section title={t('Lower third')}>
        <LowerThirdSection {...props} />
      </Section>
    </div>
  )
}
