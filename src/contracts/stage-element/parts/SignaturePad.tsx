/*
 * Renders the canvas that a Pad draws on and passes pointer events to it: down begins a stroke,
 * move extends it, and up or cancel ends it. The caller's canvas props are spread last, so they
 * replace these defaults.
 */
import type { ComponentProps } from 'react'
import { useTranslation } from '@/lib/language/translate'
import type { Pad } from './useSignaturePad'

/** The surface of a pad. */
export function SignaturePad({ pad, ...canvasProps }: { pad: Pad } & ComponentProps<'canvas'>) {
  const t = useTranslation()
  const { canvasRef, begin, draw, end } = pad
  return (
    <canvas
      ref={canvasRef}
      width={600}
      height={192}
      aria-label={t('Signature drawing area')}
      className="block h-48 w-full cursor-crosshair touch-none rounded-xl border-2 border-dashed border-[#ccc] bg-white"
      onPointerDown={begin}
      onPointerMove={draw}
      onPointerUp={end}
      onPointerCancel={end}
      {...canvasProps}
    />
  )
}
