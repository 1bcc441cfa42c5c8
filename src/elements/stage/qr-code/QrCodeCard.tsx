import { QRCodeSVG } from 'qrcode.react'
import type { CSSProperties } from 'react'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import { StageInsets } from '@/elements/layer/StageInsets'
import { normalizeQrCodeConfig, type QrPosition, type QrSize } from '@/elements/records/qrCode'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import './qrCode.css'

/** The code's side in pixels, on a live stage and in a recording's frame, and its largest share of a small stage. */
const SIZES: Record<QrSize, { side: number; fitted: number; share: number }> = {
  small: { side: 120, fitted: 104, share: 32 },
  medium: { side: 168, fitted: 140, share: 42 },
  large: { side: 232, fitted: 188, share: 54 },
}

/** The most bytes that a code holds at each level of error correction. Only "H" survives a logo on its middle. */
const CAPACITY = { H: 1273, M: 2331 }

const POSITIONS: Record<QrPosition, string> = {
  'top-left': 'self-start justify-self-start',
  'top-center': 'self-start justify-self-center',
  'top-right': 'self-start justify-self-end',
  'middle-left': 'self-center justify-self-start',
  'middle-right': 'self-center justify-self-end',
  'bottom-left': 'self-end justify-self-start',
  'bottom-center': 'self-end justify-self-center',
  'bottom-right': 'self-end justify-self-end',
}

/** The classes that put a card at its place in a `StageInsets`. */
const qrCodePositionClasses = (position: QrPosition): string => POSITIONS[position]

interface QrCodeCardProps {
  qrCode: unknown
  className?: string
  fitToFrame?: boolean
}

/** A code to scan or to press, with its caption; nothing without a link, or for one that no code can hold. */
function QrCodeCard({ qrCode, className, fitToFrame = false }: QrCodeCardProps) {
  const t = useTranslation()
  const { url, label, qrColor, qrBgColor, logoUrl, size, showLabel, frameStyle } =
    normalizeQrCodeConfig(qrCode)
  const bytes = new TextEncoder().encode(url).length
  if (bytes === 0 || bytes > CAPACITY.M) return null
  const logo = bytes <= CAPACITY.H && safeLink(logoUrl)
  const { side, fitted, share } = SIZES[size]
  const isGlass = frameStyle === 'glass'
  // Also a link to press: nobody can scan the phone on which they watch.
  const link = fitToFrame ? '' : safeLink(url)
  const Face = link ? 'a' : 'div'
  return (
    <figure
      className={cn('qr-card pointer-events-auto flex flex-col items-center gap-2 select-none', className)}
      style={{ '--qr': `min(${fitToFrame ? fitted : side}px, ${share}cqmin)` } as CSSProperties}
    >
      <Face
        {...(link && { href: link, target: '_blank', rel: 'noopener noreferrer' })}
        data-frame={frameStyle}
        className={cn(
          'qr-card-face relative rounded-[calc(var(--qr)/10)] p-[calc(var(--qr)/20)]',
          isGlass && 'border border-white/60 backdrop-blur-md',
        )}
        style={{
          background: isGlass ? `linear-gradient(145deg, ${qrBgColor}, ${qrBgColor}ee)` : qrBgColor,
          boxShadow: `0 16px 40px rgb(0 0 0 / 0.35), 0 0 0 1px ${qrColor}26`,
        }}
      >
        <QRCodeSVG
          value={url}
          level={logo ? 'H' : 'M'}
          marginSize={1}
          fgColor={qrColor}
          bgColor="transparent"
          aria-label={label}
          className="size-(--qr)"
        />
        {logo && (
          <img
            src={logo}
            alt={t('QR center logo')}
            draggable={false}
            className="absolute inset-0 m-auto size-[calc(var(--qr)/4)] rounded-full object-contain p-[calc(var(--qr)/50)]"
            style={{ background: qrBgColor }}
          />
        )}
      </Face>
      {showLabel && (
        <figcaption
          title={label}
          className="max-w-44 truncate rounded-full bg-black/70 px-3 py-1 text-xs font-semibold text-white backdrop-blur"
        >
          {label}
        </figcaption>
      )}
    </figure>
  )
}

/** A QR code at its place on stage. */
export default function QrCodeRenderer({ element, stage, isLeaving }: ElementRendererProps) {
  const { position } = normalizeQrCodeConfig(element)
  return (
    <StageInsets>
      <QrCodeCard
        qrCode={element}
        className={cn(qrCodePositionClasses(position), isLeaving && 'qr-card-leaving')}
        fitToFrame={stage.view === 'recorder'}
      />
    </StageInsets>
  )
}
