/*
 * Draws the example panels that let a person judge a brand kit's colors, fonts, logos and frame
 * while editing it. A panel takes the kit and an identity as props and keeps no state of its own,
 * so an edited kit shows with the next render. The stage, the avatar and the heading and caption
 * styles come from ./samples, so a change there reaches several panels at once. Texts pass through
 * the translation hook during render, while colors, font names and picture addresses go from the
 * kit into inline styles and attributes.
 */
import { CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import { filledWith } from '@/lib/branding/brandColors'
import { useTranslation } from '@/lib/language/translate'
import { fontStack, FRAME_STYLES } from '../brandChoices'
import { ColorDots } from '../ColorDots'
import {
  Avatar,
  captionOf,
  cornerPlacement,
  FramedAvatar,
  headingOf,
  type PreviewProps,
  Sample,
} from './samples'

const NOTE = 'text-xs text-muted-foreground'

/**
 * The main colors appear on the sample stage as they would be combined, and the system colors
 * appear below in a second box. That box uses the kit's own background too, so a state color that
 * is hard to read against it shows up here.
 */
export function ColorsPreview({ kit, identity }: PreviewProps) {
  const t = useTranslation()
  const { colors } = kit
  // Tuples of icon, color and label; `as const` keeps the position types, so the map below can use
  // the first entry as a component and the second as a CSS color. The translated label is also the
  // React key, so the three labels have to differ in every language.
  const states = [
    [CircleCheck, colors.success_color, t('Success state')],
    [TriangleAlert, colors.warning_color, t('Warning state')],
    [CircleX, colors.error_color, t('Error state')],
  ] as const
  return (
    <>
      <Sample kit={kit}>
        <div className="absolute inset-5 flex flex-col items-start">
          <span
            className="absolute right-0 rounded-full px-2.5 py-0.5 text-xs font-bold"
            style={filledWith(colors.accent)}
          >
            {t('LIVE')}
          </span>
          <p className="max-w-[75%] truncate text-xl font-semibold" style={headingOf(kit)}>
            {identity.org}
          </p>
          <p className="text-sm" style={captionOf(kit)}>
            {t('Live room preview')}
          </p>
          <span
            className="mt-auto rounded-lg px-4 py-2 text-sm font-medium"
            style={filledWith(colors.primary)}
          >
            {t('Primary action')}
          </span>
        </div>
      </Sample>
      <p className={NOTE}>
        {t(
          'A live stage keeps its own dark color until you choose the background color in the room, under Branding.',
        )}
      </p>
      <ColorDots colors={Object.entries(colors)} className="justify-between *:size-8" />
      <div
        className="flex flex-col gap-2 rounded-xl border p-4 text-sm"
        style={{ background: colors.background }}
      >
        <p className="font-semibold" style={{ color: colors.text }}>
          {t('System Colors')}
        </p>
        {states.map(([Icon, color, label]) => (
          <p key={label} className="flex items-center gap-2" style={{ color }}>
            <Icon aria-hidden className="size-4" />
            {label}
          </p>
        ))}
        <p style={{ color: colors.muted_color }}>{t('Muted supporting text')}</p>
      </div>
    </>
  )
}

/**
 * Sets each line in the font that it names. The heading and caption helpers bring a color along
 * with the font, whereas the body line sets the font alone and inherits the text color from the
 * stage.
 */
export function FontsPreview({ kit }: PreviewProps) {
  const t = useTranslation()
  const { heading, body, caption } = kit.fonts
  return (
    <Sample kit={kit}>
      <div className="flex flex-col gap-3 p-6">
        <p className="text-2xl font-semibold" style={headingOf(kit)}>
          {t('{font} heading', { font: heading })}
        </p>
        <p className="text-sm" style={{ fontFamily: fontStack(body) }}>
          {t('{body} body text for webinar details, room notes, and attendee-facing copy.', { body })}
        </p>
        <p className="text-xs tracking-wider uppercase" style={captionOf(kit)}>
          {t('{font} caption', { font: caption })}
        </p>
      </div>
    </Sample>
  )
}

/**
 * An empty address gives the note instead of an image, so no img is rendered with an empty src.
 * The image fills the height of its parent, which is why the callers put it in a box of fixed
 * height; a wide logo is limited by the maximum width and keeps its proportions.
 */
const Logo = ({ address, alt, missing }: Record<'address' | 'alt' | 'missing', string>) =>
  address ? (
    <img src={address} alt={alt} className="h-full max-w-36 object-contain" />
  ) : (
    <span className="text-xs opacity-70">{missing}</span>
  )

/**
 * The watermark area begins at top-11, exactly below the header bar of height h-11. A watermark
 * placed at the top therefore sits 8 pixels under the bar instead of being covered by it, so the
 * two classes must change together.
 */
export function LogosPreview(props: PreviewProps) {
  const t = useTranslation()
  // The opacity is renamed to fit the style shorthand below. It applies to the wrapper, so it also
  // fades the note that stands in for an absent watermark: with 0.5 in the kit, the note's own 0.7
  // ends up at 0.35.
  const {
    logos,
    overlay_defaults: { watermark_position, watermark_opacity: opacity },
  } = props.kit
  // Shared by the dark and the light logo. The light one falls back to the main logo, so its box
  // shows this note only when both addresses are empty.
  const missing = t('Upload a logo to preview')
  return (
    <>
      <p className={NOTE}>{t('Video header and watermark placement')}</p>
      <Sample kit={props.kit}>
        <div className="absolute inset-x-0 top-0 flex h-11 items-center justify-between bg-black/30 px-3 py-2">
          <Logo address={logos.main_logo_url} alt={t('Dark background logo preview')} missing={missing} />
          <span className="text-[10px] opacity-70">{t('Logo (Dark Background)')}</span>
        </div>
        <Avatar {...props} />
        <div className="absolute inset-0 top-11">
          <div
            className="flex h-6 items-center"
            style={{ ...cornerPlacement(watermark_position, 8), opacity }}
          >
            <Logo
              address={logos.watermark_url}
              alt={t('Watermark placement preview')}
              missing={t('Upload watermark to preview')}
            />
          </div>
        </div>
      </Sample>
      <p className={NOTE}>{t('Light background variant')}</p>
      <div className="flex h-16 items-center justify-center rounded-xl border bg-white p-3 text-slate-700">
        <Logo
          address={logos.light_bg_logo_url || logos.main_logo_url}
          alt={t('Light background logo preview')}
          missing={missing}
        />
      </div>
      <p className={NOTE}>{t('Shown to people who wait for your webinar')}</p>
      <div className="flex items-center gap-3">
        <div className="flex size-18 shrink-0 items-center justify-center overflow-hidden rounded-xl border text-center">
          <Logo
            address={logos.square_logo_url}
            alt={t('Square logo thumbnail preview')}
            missing={t('Upload square logo')}
          />
        </div>
        <p className={NOTE}>{t('1:1 artwork reads best here.')}</p>
      </div>
    </>
  )
}

/**
 * The frame is drawn by FramedAvatar, and the line below puts the same settings into words. A
 * style without an entry in FRAME_STYLES is named by its raw value, so the caption still has a
 * word for it.
 */
export function FramesPreview(props: PreviewProps) {
  const t = useTranslation()
  const { style, border_width: width, shadow } = props.kit.frame_settings
  return (
    <>
      <Sample kit={props.kit}>
        <FramedAvatar {...props} />
      </Sample>
      <p className={NOTE}>
        {t('{style} frame · {width}px border', { style: t(FRAME_STYLES[style] ?? style), width })} ·{' '}
        {shadow ? t('shadow on') : t('shadow off')}
      </p>
    </>
  )
}
