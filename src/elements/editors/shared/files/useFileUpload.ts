import { createContext, use, useEffect, useLayoutEffect, useRef, useState, type Dispatch } from 'react'
import { numberOf, textOf } from '@protocol/fields'
import { uploadFile } from '@/lib/api/integrations/uploads'
import { translateErrorMessage, type RawErrorMessage } from '@/lib/language/errorText'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { fileFault, withoutExtension, type FileRules, type PickedFile } from './mediaFiles'

const PROGRESS = { first: 8, last: 92, everyMs: 250 }

/** The browser reports no progress of the upload, so the bar slows down towards `PROGRESS.last`. */
const nextProgress = (now: number) =>
  Math.min(PROGRESS.last, now + Math.max(1, Math.round((PROGRESS.last - now) / 8)))

const NO_ADDRESS = text('No file URL returned from server')

function describeFailure(error: unknown, { failed, noAddress }: FileRules): RawErrorMessage {
  if (failed) return failed
  if (noAddress && error instanceof Error && error.message === NO_ADDRESS) return noAddress
  const reason = translateErrorMessage(translate, error instanceof Error ? error.message : '').replace(
    /\.$/,
    '',
  )
  if (!reason) return text('Upload failed. Please try again.')
  return { text: text('Upload failed: {error}. Please try again.'), vars: { error: reason } }
}

async function send(file: File, signal: AbortSignal): Promise<PickedFile> {
  const record = await uploadFile({ file, signal })
  if (!record.file_url) throw new Error(NO_ADDRESS)
  return {
    url: record.file_url,
    name: withoutExtension(file.name),
    fileName: textOf(record.fileName) || file.name,
    sizeBytes: file.size,
    type: textOf(record.fileType) || file.type,
    duration: numberOf(record.duration),
    record,
  }
}

interface FileUploadOptions {
  rules: FileRules
  /** The upload counts as running until this has ended. */
  onUploaded: (picked: PickedFile, file: File) => void | Promise<void>
  /** Called with null when an upload starts. */
  onError: (message: RawErrorMessage) => void
  /** The upload goes on after its component has unmounted, and still reports its result. */
  goesOnUnseen?: boolean
}

/** Counts the uploads that run in the fields of a form. Saved or left meanwhile, it would lack their files. */
export const RunningUploads = createContext<Dispatch<(running: number) => number>>(() => {})

/** Checks and uploads one file at a time. Call it in the editor itself: the upload ends when its caller goes. */
export function useFileUpload(options: FileUploadOptions) {
  const countUploads = use(RunningUploads)
  const [progress, setProgress] = useState<number | null>(null)
  const running = useRef<AbortController | null>(null)
  const latest = useRef(options)
  const isShown = useRef(true)
  useLayoutEffect(() => {
    latest.current = options
  })
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
      if (!latest.current.goesOnUnseen) running.current?.abort()
    }
  }, [])

  async function upload(file: File | undefined): Promise<void> {
    if (!file || running.current) return
    const fault = fileFault(file, options.rules)
    options.onError(fault)
    if (fault) return
    const { signal } = (running.current = new AbortController())
    setProgress(PROGRESS.first)
    countUploads((count) => count + 1)
    const timer = setInterval(() => setProgress((now) => now && nextProgress(now)), PROGRESS.everyMs)
    try {
      const picked = await send(file, signal)
      if (!signal.aborted) await latest.current.onUploaded(picked, file)
    } catch (error) {
      if (signal.aborted) return
      logger.error('Upload error:', error)
      const message = describeFailure(error, options.rules)
      if (isShown.current) latest.current.onError(message)
      else toast.error(translateErrorMessage(translate, message))
    } finally {
      clearInterval(timer)
      running.current = null
      setProgress(null)
      countUploads((count) => count - 1)
    }
  }

  const { types, extensions } = options.rules
  const accept = [...types, ...extensions.map((extension) => `.${extension}`)].join(',')
  return { isUploading: progress !== null, progress: progress ?? 0, upload, accept }
}

export type FileUpload = ReturnType<typeof useFileUpload>
