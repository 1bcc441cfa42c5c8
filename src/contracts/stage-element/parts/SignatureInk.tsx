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
  return (
    <div
      className={cn(
        'flex h-20 items-center justify-center overflow-hidden rounded-lg bg-white px-3',
        className,
      )}
    >
      {isDrawnSignature(data) ? (
        <img src={data} alt={label} className="max-h-full max-w-full" />
      ) : (
        <span
          className="truncate px-2 text-3xl/normal text-slate-900"
          style={{ fontFamily: getSignatureFontFamily('script') }}
        >
          {data}
        </span>
      )}
    </div>
  )
}
