/*
 * Draws sample versions of a kit's overlays on a small stage. The helpers decide whether their
 * overlay is switched on and how it looks, then pass an id, classes, style and content to a shared
 * draw callback. That callback wraps the content in an element that reports the id while the
 * pointer is over it and an empty string afterwards. The ids have to match those in the list of
 * overlay settings, or the matching section will not light up.
 */
import type { CSSProperties, ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { captionOf, cornerPlacement, FramedAvatar, headingOf, type PreviewProps, Sample } from './samples'

/**
 * React reads these numbers as pixels. Medium and any unknown size come out as 12.
 */
function overlayFontScale(size: string) {
  if (size === 'small') return 10
  return size === 'large' ? 14 : 12
}

const plateOf = (overlay: { background_color: string; text_color: string }): CSSProperties => ({
  background: overlay.background_color,
  color: overlay.text_color,
})

/**
 * Handed to the helpers as an argument because the real function closes over the hover callback of
 * the rendered preview.
 */
type Draw = (id: string, className: string, style: CSSProperties, children: ReactNode) => ReactNode

function drawBands(draw: Draw, { kit }: PreviewProps, edge: string) {
  const { ticker, cta_banner: banner } = kit.overlay_defaults
  // Compares two yes-or-no answers, so a band belongs to exactly one edge. With position "bottom",
  // edge "top" gives false against true and hides it, while edge "bottom" gives false against
  // false and shows it. Any position other than "top" counts as bottom.
  const isHere = ({ enabled, position }: typeof banner | typeof ticker) =>
    enabled && (position === 'top') === (edge === 'top')
  // The banner precedes the ticker at both edges, so when both sit at the bottom the ticker is the
  // outermost.
  return (
    <>
      {isHere(banner) &&
        draw(
          'cta_banner',
          'flex items-center justify-between gap-2 px-3 py-1.5 text-xs',
          plateOf(banner),
          <>
            <span className="truncate">{banner.sample_text}</span>
            <span
              className="shrink-0 rounded-md px-2 py-0.5 font-semibold"
              style={{ background: banner.button_color }}
            >
              {banner.button_label}
            </span>
          </>,
        )}
      {isHere(ticker) &&
        draw('ticker', 'truncate px-3 py-1 text-[11px]', plateOf(ticker), ticker.sample_text)}
    </>
  )
}

function drawLowerThird(draw: Draw, { kit, identity }: PreviewProps) {
  const { enabled, template, background_color, accent_color, text_color: color } = kit.lower_third
  // Only the gradient uses the overlay's accent, and an empty one falls back to the accent of the
  // kit. Every other template gets the background color at 90 percent, so the stage shows through
  // a little.
  const background =
    template === 'gradient'
      ? `linear-gradient(90deg, ${background_color}, ${accent_color || kit.colors.accent})`
      : `color-mix(in srgb, ${background_color} 90%, transparent)`
  return (
    enabled &&
    draw(
      'lower_third',
      'px-3 py-1.5 *:truncate',
      { background, color },
      <>
        <p className="text-xs font-semibold" style={{ ...headingOf(kit), color }}>
          {identity.name}
        </p>
        <p className="text-[10px]" style={captionOf(kit)}>
          {identity.role}
        </p>
      </>,
    )
  )
}

function drawNameTag(draw: Draw, { kit, identity }: PreviewProps) {
  const tag = kit.overlay_defaults.name_tag
  // The minimal style drops the plate and keeps only the text color. The border of the other style
  // names no color, so CSS draws it in the text color.
  const look = tag.style === 'minimal' ? { color: tag.text_color } : { ...plateOf(tag), border: '1px solid' }
  // Each half falls back by itself: a sample name "Ada" with no sample role, for an identity whose
  // role is "Acme", gives "Ada · Acme".
  const words = `${tag.sample_name || identity.name} · ${tag.sample_role || identity.role}`
  return (
    tag.enabled &&
    draw(
      'name_tag',
      'max-w-[60%] truncate rounded-md px-2 py-0.5',
      { ...cornerPlacement('bottom-left', 6), ...look, fontSize: overlayFontScale(tag.font_size) },
      words,
    )
  )
}

function drawProductPin(draw: Draw, { kit }: PreviewProps) {
  const pin = kit.overlay_defaults.product_pin
  // The stripe is the top border. The class sets its width and this style its color, which the
  // price below shares.
  const style = {
    ...cornerPlacement(pin.position, 12),
    background: pin.background_color,
    borderColor: pin.accent_stripe_color,
    fontSize: overlayFontScale(pin.font_size),
  }
  return (
    pin.enabled &&
    draw(
      'product_pin',
      'rounded-md border-t-3 px-2.5 py-1.5 shadow-lg',
      style,
      <>
        <p>{pin.sample_product_name}</p>
        <p className="font-semibold" style={{ color: pin.accent_stripe_color }}>
          {pin.sample_price}
        </p>
      </>,
    )
  )
}

/** All overlays that are switched on, over a sample stage. Bands stack, so that none hides another. */
export function OverlaysPreview({
  onOverlayHover,
  ...props
}: PreviewProps & { onOverlayHover: (id: string) => void }) {
  const t = useTranslation()
  const { kit } = props
  // The watermark has no group of its own: its switch, position and opacity lie directly in
  // overlay_defaults.
  const { watermark_enabled, watermark_position, watermark_opacity: opacity } = kit.overlay_defaults
  const draw: Draw = (id, className, style, children) => (
    <div
      className={className}
      style={style}
      onPointerEnter={() => onOverlayHover(id)}
      onPointerLeave={() => onOverlayHover('')}
    >
      {children}
    </div>
  )
  // Without an uploaded image a framed word takes its place, so position and opacity can still be
  // judged.
  const watermark = kit.logos.watermark_url ? (
    <img src={kit.logos.watermark_url} alt={t('Watermark')} className="h-6" />
  ) : (
    <span className="rounded border border-current px-1.5 text-[10px]">{t('watermark')}</span>
  )
  // The top bands, the middle, the lower third and the bottom bands share one column. The middle
  // takes the height that is left and is the positioned box for the pin, the watermark and the
  // name tag, so their corners move inward when a band appears.
  return (
    <Sample kit={kit}>
      <FramedAvatar {...props} />
      <div className="absolute inset-0 flex flex-col">
        {drawBands(draw, props, 'top')}
        <div className="relative grid min-h-0 flex-1 place-items-center">
          {drawProductPin(draw, props)}
          {watermark_enabled &&
            draw('watermark', 'flex', { ...cornerPlacement(watermark_position, 8), opacity }, watermark)}
          {drawNameTag(draw, props)}
        </div>
        {drawLowerThird(draw, props)}
        {drawBands(draw, props, 'bottom')}
      </div>
    </Sample>
  )
}
