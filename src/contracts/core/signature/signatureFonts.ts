import type { SignatureFont } from '@protocol/contracts/records'
import { text } from '@/lib/language/text'
import './signatureFonts.css'

/** The faces in which a signature can be typed. */
export const SIGNATURE_FONTS: Record<SignatureFont, { label: string; meaning?: string; family: string }> = {
  script: { label: 'Script', meaning: text('Script typeface'), family: '"Contract Allura", cursive' },
  serif: { label: text('Serif'), family: 'Georgia, serif' },
  sans: { label: text('Sans serif'), family: 'Arial, sans-serif' },
}

/** The CSS font family of a typed signature; an unknown key is set in the serif face. */
export const getSignatureFontFamily = (key: unknown): string =>
  SIGNATURE_FONTS[key === 'script' || key === 'sans' ? key : 'serif'].family
