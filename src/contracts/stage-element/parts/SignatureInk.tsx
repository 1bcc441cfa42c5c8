import { isDrawnSignature } from '@/elements/records/contract'
import { cn } from '@/lib/look/classNames'
import { getSignatureFontFamily } from '../../core/signature/signatureFonts'

/** A stored signature on white: its picture, or its typed text in a script face. */
export function SignatureInk({
  data,
  label,
  className,
}: {
  data: string
  label: string
  className?: string
}) {
  const isDrawn = isDrawnSignature(data)
  return (
    <div
      className={cn(
        'flex h-20 items-center justify-center overflow-hidden rounded-lg bg-white px-3',
        className,
        // Who signs next reads all of it: somebody may have typed more than a name.
        !isDrawn && 'h-auto min-h-20',
      )}
    >
      {isDrawn ? (
        <img src={data} alt={label} className="max-h-full max-w-full" />
      ) : (
        <span
          className="min-w-0 p-2 text-center text-3xl/normal wrap-anywhere text-slate-900"
          style={{ fontFamily: getSignatureFontFamily('script') }}
        >
          {data}
        </span>
      )}
    </div>
  )
}
