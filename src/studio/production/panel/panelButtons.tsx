/*
 * Holds two buttons for the panel's rows and forms: a small icon button with a shared look, and
 * one that uploads a picked file. The upload button opens a hidden file input, sends the chosen
 * file, and passes the resulting address to its owner. While an upload runs it is disabled and
 * shows a spinner.
 */
import { Upload } from 'lucide-react'
import { useRef } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { IconButton, type IconButtonProps } from '@/components/ui/IconButton'
import { Spinner } from '@/components/ui/Spinner'
import { uploadFile } from '@/lib/api/integrations/uploads'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** A small button of a row, named by its tooltip. */
export const RowButton = ({ className, ...button }: IconButtonProps) => (
  <IconButton
    className={cn(
      'size-8 text-muted-foreground aria-expanded:bg-accent aria-expanded:text-foreground',
      className,
    )}
    {...button}
  />
)

interface UploadButtonProps {
  label: string
  accept: string
  /**
   * A promise returned from here is part of the upload action, so the action ends only after it,
   * and its rejection fails the action too.
   */
  onUploaded: (url: string) => unknown
}

/** Picks a file and uploads it. The address is handed on even when the button has gone meanwhile. */
export function UploadButton({ label, accept, onUploaded }: UploadButtonProps) {
  const t = useTranslation()
  const inputRef = useRef<HTMLInputElement>(null)
  const upload = useAction(async (file: File) => onUploaded((await uploadFile({ file })).file_url), {
    failed: t('The file could not be uploaded.'),
  })
  return (
    <>
      <Button variant="outline" disabled={upload.isBusy} onClick={() => inputRef.current?.click()}>
        {upload.isBusy ? <Spinner /> : <Upload aria-hidden />}
        {label}
      </Button>
      <input
        ref={inputRef}
        hidden
        type="file"
        accept={accept}
        onChange={({ target }) => {
          // The list of files can be null or empty, and then nothing is uploaded.
          const [file] = target.files ?? []
          if (file) void upload.run(file)
          // Emptying the input lets the same file be picked again; otherwise its value would not
          // change and no event would come. The file has been taken out by then.
          target.value = ''
        }}
      />
    </>
  )
}
