import { useEffect, useMemo, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { buildCtaDocument } from './buildCtaDocument'
import { fillCtaFrame } from './fillCtaFrame'

interface CtaHtmlPreviewFrameProps {
  cta: unknown
  displayMode?: string
  className?: string
}

/** Shows a classic call to action in a frame that runs no scripts, and follows edits without flicker. */
export function CtaHtmlPreviewFrame({ cta, displayMode = 'centered', className }: CtaHtmlPreviewFrameProps) {
  const t = useTranslation()
  const frame = useRef<HTMLIFrameElement>(null)
  const html = useMemo(() => buildCtaDocument(cta, displayMode), [cta, displayMode])
  const fill = () => frame.current && fillCtaFrame(frame.current, html)
  useEffect(() => {
    const pending = requestAnimationFrame(() => frame.current && fillCtaFrame(frame.current, html))
    return () => cancelAnimationFrame(pending)
  }, [html])
  return (
    <iframe
      ref={frame}
      title={t('CTA Preview')}
      sandbox="allow-same-origin allow-popups allow-popups-to-escape-sandbox"
      // A frame whose color scheme differs from that of its document is not transparent.
      className={cn('block size-full border-0 scheme-normal', className)}
      // Some browsers replace the first blank document a moment later, so fill it again.
      onLoad={fill}
    />
  )
}
