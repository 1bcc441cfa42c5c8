/*
 * Shows a mark centred in a white box of fixed height, either as a picture or as text in its
 * signature font and ink colour.
 */
import type { SignatureFont } from '@protocol/contracts/records'
import { INK_COLOR } from '../core/signature/SignatureCanvas'
import { getSignatureFontFamily } from '../core/signature/signatureFonts'

interface SignaturePreviewProps {
  /**
   * The presence of `image` decides which form is rendered. It holds bare base64 of a PNG, because
   * the `data:` prefix is added on render.
   */
  mark: { text: string; font: SignatureFont } | { image: string }
  /** Describes a picture. */
  alt?: string
}

/** A signature on paper, as a contract will show it. */
export function SignaturePreview({ mark, alt }: SignaturePreviewProps) {
  return (
    <div className="flex h-24 min-w-0 items-center justify-center rounded-lg bg-white px-4 py-2 ring ring-slate-300">
      {'image' in mark ? (
        <img src={`data:image/png;base64,${mark.image}`} alt={alt} className="max-h-full max-w-full" />
      ) : (
        <span
          className="truncate px-2 text-3xl leading-normal"
          style={{ fontFamily: getSignatureFontFamily(mark.font), color: INK_COLOR }}
        >
          {mark.text}
        </span>
      )}
    </div>
  )
}
