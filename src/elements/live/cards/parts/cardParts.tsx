import type { LucideIcon } from 'lucide-react'
import { Fragment, useLayoutEffect, useRef, type ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { cn } from '@/lib/look/classNames'
import type { LiveElementMotion } from '../../../records/designed/liveElementCatalog'
import type { LiveElementModel } from '../../model/liveElementModel'
import { hasText } from './cardTexts'

/*
 * The pieces that all cards are made of. Style sheets and motion find them by their classes; whatever carries
 * `data-in` is revealed in turn by the entrance.
 */

function CardBackdrop({ level }: { level: LiveElementMotion }) {
  return (
    <div className="hve-backdrop" aria-hidden>
      {level === 'showstopper' &&
        ['hve-glow', 'hve-conic'].map((layer) => (
          <div key={layer} className={layer}>
            <i />
          </div>
        ))}
      <div className="hve-bg">
        <i className="hve-rule" />
        <i className="hve-light" />
        <i className="hve-flash" />
      </div>
    </div>
  )
}

interface CardFrameProps {
  model: LiveElementModel
  level: LiveElementMotion
  className?: string
  children: ReactNode
}

/** The root of a card, with its background. */
export function CardFrame({ model: { key, design }, level, className, children }: CardFrameProps) {
  return (
    <div className={cn(`hve hve--${key} hve-ps--${design.preset} hve-z--${design.zone}`, className)}>
      <CardBackdrop level={level} />
      {children}
    </div>
  )
}

/** The small line over a title; `children` stand beside its chip. */
export function CardKicker({ text, children }: { text: string; children?: ReactNode }) {
  if (!hasText(text) && !children) return null
  return (
    <div className="hve-meta" data-in>
      {hasText(text) && (
        <span className="hve-chip">
          <i className="hve-dot" />
          {text}
        </span>
      )}
      {children}
    </div>
  )
}

/** Each word stands in a window of its own, so that it can rise into view. */
export function RisingTitle({ text }: { text: string }) {
  const words = text.split(/\s+/).filter(Boolean)
  return (
    <p className="hve-title">
      {words.map((word, index) => (
        <Fragment key={index}>
          {index > 0 && ' '}
          <span className="hve-w">
            <span className="hve-wi">{word}</span>
          </span>
        </Fragment>
      ))}
    </p>
  )
}

export function CardSubLine({ text }: { text: string }) {
  return (
    hasText(text) && (
      <p className="hve-sub" data-in>
        {text}
      </p>
    )
  )
}

export function CardIcon({ icon: Icon, className }: { icon: LucideIcon; className?: string }) {
  return <Icon aria-hidden strokeWidth={1.9} className={cn('hve-i', className)} />
}

/** The highlight that sweeps across a button. */
export const Sheen = () => <i className="hve-sheen" aria-hidden />

/** Looks like a button and does nothing. */
export function InertButton({ children }: { children: ReactNode }) {
  return (
    <span className="hve-btn">
      <Sheen />
      {children}
    </span>
  )
}

interface ExternalLinkButtonProps {
  href: string
  label: string
  onClick?: () => void
  children: ReactNode
}

/** A link in the shape of a button. Its address has passed the content schema. */
export function ExternalLinkButton({ href, label, onClick, children }: ExternalLinkButtonProps) {
  const host = parseUrl(href)?.hostname.replace(/^www\./, '') ?? href
  return (
    <a
      className="hve-btn"
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      aria-label={`${label}, opens ${host} in a new tab`}
      onClick={onClick}
    >
      <Sheen />
      {children}
    </a>
  )
}

/** A text whose number the entrance counts up. An unseen copy holds the width meanwhile. */
function CountText({ text }: { text: string }) {
  const live = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    if (live.current) live.current.textContent = text
  }, [text])
  return (
    <span className="hve-count">
      <span className="hve-count-ghost">{text}</span>
      <span ref={live} className="hve-count-live" data-count={text} />
    </span>
  )
}

/** A price, and beside it the one it replaces. What costs nothing now may still show what it did cost. */
export function CardPrice({ price, was }: { price: string; was: string }) {
  const t = useTranslation()
  if (!hasText(price) && !hasText(was)) return null
  return (
    <p className="hve-price">
      {hasText(price) && (
        <span className="hve-price-now">
          <CountText text={price} />
        </span>
      )}
      {hasText(was) && (
        <span className="hve-price-was">
          <span className="hve-sr">{t('Was')} </span>
          {was}
          <i className="hve-strike" />
        </span>
      )}
    </p>
  )
}
