/*
 * Lets a host pick, replace or remove one picture and hands its address to the parent form. The
 * chosen file goes from a hidden file input to the upload service, and only the returned URL
 * reaches `onChange`; the picture shown comes from the parent's `value`. Local state tracks just
 * the progress of the upload, which disables the button and decides whether the error is shown.
 */
import { ImagePlus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Spinner } from '@/components/ui/Spinner'
import { uploadFile } from '@/lib/api/integrations/uploads'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'

/**
 * The limit itself is allowed: a file of exactly 5,242,880 bytes passes, one byte more is refused.
 * It applies to the `thumbnail` kind alone.
 */
const LARGEST_THUMBNAIL_BYTES = 5 * 1024 * 1024
const FAILED = text('Upload failed. Please try again.')

/** What is logged and said when the upload of each picture fails. */
const FAILURES = {
  background: ['Background upload failed:', text('Background upload failed. Please try again.')],
  hero: ['Registration hero image upload failed:', FAILED],
  thumbnail: ['Upload failed:', FAILED],
} as const

export interface ImageFieldProps {
  kind: keyof typeof FAILURES
  label: string
  help?: string
  /**
   * An empty text means that there is no picture; removing one reports that same empty text.
   */
  value: string
  onChange: (url: string) => void
}

/** A picture that is uploaded as soon as it is chosen. A failure leaves the one before in place. */
export function ImageField({ kind, label, help, value, onChange }: ImageFieldProps) {
  const t = useTranslation()
  const chooser = useRef<HTMLInputElement>(null)
  const [state, setState] = useState<'idle' | 'uploading' | 'failed'>('idle')
  const [logLine, failure] = FAILURES[kind]

  async function upload(file: File) {
    // This check runs before any state changes, so a file that is too large causes a toast but no
    // upload, and `value` stays as it was.
    if (kind === 'thumbnail' && file.size > LARGEST_THUMBNAIL_BYTES) {
      toast.error(t('Thumbnail must be 5 MB or smaller.'))
      return
    }
    setState('uploading')
    try {
      // The parent hears of the picture only after the upload has succeeded, so a rejected upload
      // never touches `value`.
      onChange((await uploadFile({ file })).file_url)
      setState('idle')
    } catch (error) {
      logger.error(logLine, error)
      setState('failed')
    }
  }

  return (
    <Field label={label} help={help} error={state === 'failed' && t(failure)}>
      {(field) => (
        <div className="flex items-center gap-3">
          <span className="grid aspect-video w-24 shrink-0 place-items-center overflow-hidden rounded-lg border border-dashed border-input bg-field text-muted-foreground">
            {value ? (
              <img src={value} alt="" className="size-full min-h-0 object-cover" />
            ) : (
              <ImagePlus aria-hidden className="size-5" />
            )}
          </span>
          <input
            {...field}
            ref={chooser}
            type="file"
            accept="image/*"
            hidden
            onChange={({ target }) => {
              const file = target.files?.[0]
              // The file is read first, because clearing the input empties its list. Without the
              // clearing, picking the same file again, for instance after a failed upload, would
              // fire no change event.
              target.value = ''
              // `file` is undefined when nothing was selected. The promise can be left alone
              // because `upload` catches its own failures.
              if (file) void upload(file)
            }}
          />
          <Button
            type="button"
            variant="outline"
            size="sm"
            disabled={state === 'uploading'}
            onClick={() => chooser.current?.click()}
          >
            {state === 'uploading' && <Spinner />}
            {value ? t('Replace image') : t('Upload image')}
          </Button>
          {value && (
            <Button type="button" variant="ghost" size="sm" onClick={() => onChange('')}>
              {t('Remove')}
            </Button>
          )}
        </div>
      )}
    </Field>
  )
}
