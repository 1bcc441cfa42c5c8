/*
 * Edits one picture address that the caller holds. Typing, a finished upload and the Remove button
 * all end in the same `onChange`, and the preview is drawn from the `value` that comes back. The
 * upload runs through `useFileUpload`, whose refusals and failures are shown as the field's error.
 */
import { ImageIcon, Upload, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { translateErrorMessage, type RawErrorMessage } from '@/lib/language/errorText'
import { text, useTranslation } from '@/lib/language/translate'
import { cssUrl } from '../../../records/common/elementRecord'
import type { FileRules } from './mediaFiles'
import { useFileChooser } from './useFileChooser'
import { useFileUpload } from './useFileUpload'

/** The pictures that an element may show. */
export const PICTURE_RULES: FileRules = {
  types: ['image/jpeg', 'image/png', 'image/gif', 'image/webp', 'image/svg+xml'],
  extensions: ['jpg', 'jpeg', 'png', 'gif', 'webp', 'svg'],
  maxMb: 10,
  // Used only when both the media type and the extension miss: a 'logo.svg' with an empty type
  // still passes by its extension. Size is compared afterwards, so a BMP of 11 MB gets this
  // sentence and not the one about size.
  unsupported: () => text('Choose a JPG, PNG, GIF, WebP, or SVG picture.'),
}

interface PictureFieldProps {
  label: string
  help?: string
  placeholder?: string
  /**
   * Empty means no picture: the icon stands in for the preview, and the Remove button is gone.
   */
  value: string
  /**
   * Gets the typed text without outer spaces, the address of an uploaded file, or '' on removal.
   */
  onChange: (address: string) => void
  /** People without an account can only name an address. */
  canUpload?: boolean
  /** An upload goes on after the field has unmounted, and still calls `onChange`. */
  goesOnUnseen?: boolean
  /** Another sentence for an upload that fails. */
  failed?: string
}

/** A small picture such as a logo, uploaded or named by its address. */
export function PictureField({
  label,
  help,
  placeholder = 'https://',
  value,
  onChange,
  canUpload = true,
  goesOnUnseen,
  failed,
}: PictureFieldProps) {
  const t = useTranslation()
  const [error, setError] = useState<RawErrorMessage>(null)
  // `failed` replaces the reason of an upload that fails, but not the messages for a wrong type or
  // size, which come before anything is sent. `setError` also gets null when an upload starts,
  // which clears the last message. With `goesOnUnseen`, a failure after unmounting appears as a
  // toast instead.
  const upload = useFileUpload({
    rules: { ...PICTURE_RULES, failed },
    // Calls the `onChange` of the latest render, not of the one in which the upload began, because
    // the hook keeps its newest options.
    onUploaded: ({ url }) => onChange(url),
    onError: setError,
    goesOnUnseen,
  })
  // The chooser takes its `accept` list from the upload, so the file dialog and the check go by
  // the same PICTURE_RULES.
  const chooser = useFileChooser(upload, ([file]) => void upload.upload(file))
  return (
    <Field label={label} help={help} error={translateErrorMessage(t, error)}>
      {(field) => (
        <div className="flex items-center gap-2">
          <span
            className="grid size-9 shrink-0 place-items-center rounded-lg border bg-muted bg-contain bg-center bg-no-repeat text-muted-foreground"
            style={{ backgroundImage: value ? cssUrl(value) : undefined }}
          >
            {!value && <ImageIcon aria-hidden className="size-4" />}
          </span>
          <Input
            {...field}
            inputMode="url"
            placeholder={placeholder}
            value={value}
            onChange={(event) => onChange(event.target.value.trim())}
          />
          {chooser.input}
          {canUpload && (
            <Button
              type="button"
              variant="outline"
              disabled={upload.isUploading}
              aria-busy={upload.isUploading}
              onClick={chooser.open}
            >
              {upload.isUploading ? <Spinner /> : <Upload aria-hidden />}
              <span className="max-sm:sr-only">{t('Upload')}</span>
            </Button>
          )}
          {value && (
            <Button
              type="button"
              variant="ghost"
              size="icon"
              aria-label={t('Remove')}
              onClick={() => onChange('')}
            >
              <X aria-hidden />
            </Button>
          )}
        </div>
      )}
    </Field>
  )
}
