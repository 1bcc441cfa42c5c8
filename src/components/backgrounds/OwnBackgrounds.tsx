/*
 * Lets a person upload a picture or have one made from a description, and hands the resulting
 * record to the parent through onAdd. Both ways go through `run`, which marks the job as running,
 * clears the last failure and words a new one. The file input is hidden; the upload button opens
 * it, and so does the retry after a failed upload.
 */
import { Sparkles, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextAreaField } from '@/components/ui/TextAreaField'
import {
  generateBackground,
  serverMessage,
  uploadVirtualBackground,
} from '@/lib/api/integrations/virtualBackgrounds'
import { text, useTranslation } from '@/lib/language/translate'
import { BackgroundProblem } from './BackgroundProblem'
import { IMAGE_NOT_SAVED } from './useRoomBackground'

const UPLOAD_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
/**
 * In bytes: 5,242,880. A file of exactly this size is still accepted.
 */
const LARGEST_UPLOAD = 5 * 1024 * 1024
const LONGEST_PROMPT = 2000
const AI_BACKGROUND_IDEA = text('A sunny studio with plants and warm wooden shelves')

type Job = 'upload' | 'create'

function describeFailure(job: Job, error: unknown): string {
  const { message, status, code } = recordOf(error)
  // onAdd is called inside the try block of `run`, so what it throws arrives here as well as what
  // the request throws. This message is therefore checked first, for both jobs.
  if (message === IMAGE_NOT_SAVED) return IMAGE_NOT_SAVED
  if (job === 'upload') return serverMessage(error) || text('Your image could not upload. Please try again.')
  // The error's own message is shown only for a status from 1 to 499 or for this one code. A 503
  // without the code gets the general sentence, and so does an error with no status, since
  // undefined becomes NaN and fails both comparisons.
  const isForPeople = (Number(status) > 0 && Number(status) < 500) || code === 'GEMINI_AI_UNAVAILABLE'
  return (isForPeople && textOf(message)) || text('Your background could not be created. Try again.')
}

interface OwnBackgroundsProps {
  roomId: string
  /** Rises with each selection, which hides an earlier failure. */
  revision: number
  onAdd: (record: unknown) => void
}

/** The two ways to add a picture of one's own: uploading a file, or describing one. */
export function OwnBackgrounds({ roomId, revision, onAdd }: OwnBackgroundsProps) {
  const t = useTranslation()
  const chooser = useRef<HTMLInputElement>(null)
  const [running, setRunning] = useState<Job | null>(null)
  // Holds the revision at which the job was started, and is shown only while the prop still equals
  // it. A failure from revision 3 vanishes when the parent passes 4, with no need to reset it
  // here. A failure also stays hidden if a selection was made while the request was under way.
  const [failure, setFailure] = useState<{ job: Job; message: string; revision: number } | null>(null)
  /** Null while the box is closed. */
  const [prompt, setPrompt] = useState<string | null>(null)

  // The prompt box closes only after onAdd has returned, so a failed request or a failed onAdd
  // leaves the text there for another try. Clearing `running` comes after the catch block, so the
  // buttons are enabled again either way.
  const run = async (job: Job, request: () => Promise<{ background: unknown }>) => {
    setRunning(job)
    setFailure(null)
    try {
      onAdd((await request()).background)
      if (job === 'create') setPrompt(null)
    } catch (error) {
      setFailure({ job, message: describeFailure(job, error), revision })
    }
    setRunning(null)
  }
  // The `accept` list only guides the file chooser and a person can get past it, so type and size
  // are checked here before anything is sent. A refused file becomes a failure like any other,
  // with a retry that opens the chooser again.
  const upload = (file: File) => {
    if (UPLOAD_TYPES.includes(file.type) && file.size <= LARGEST_UPLOAD)
      void run('upload', () => uploadVirtualBackground({ file, roomId }))
    else setFailure({ job: 'upload', message: text('Choose a JPG, PNG, WebP or GIF under 5 MB.'), revision })
  }
  // A prompt that is empty or only spaces is replaced by the idea shown as the placeholder, in the
  // person's own language.
  const create = () =>
    run('create', () => generateBackground({ prompt: prompt?.trim() || t(AI_BACKGROUND_IDEA), roomId }))
  const chooseFile = () => chooser.current?.click()

  return (
    <div className="flex flex-col gap-3">
      <div className="grid grid-cols-2 gap-2">
        <Button type="button" variant="outline" size="sm" disabled={!!running} onClick={chooseFile}>
          {running === 'upload' ? <Spinner /> : <Upload />}
          {running === 'upload' ? t('Uploading…') : t('Upload image')}
        </Button>
        <Button
          type="button"
          variant="outline"
          size="sm"
          aria-expanded={prompt !== null}
          onClick={() => setPrompt(prompt === null ? '' : null)}
        >
          <Sparkles />
          {t('Create with AI')}
        </Button>
      </div>
      <input
        ref={chooser}
        hidden
        type="file"
        accept={UPLOAD_TYPES.join(',')}
        onChange={({ target }) => {
          const file = target.files?.[0]
          if (file) upload(file)
          // Otherwise the same file could not be chosen a second time.
          target.value = ''
        }}
      />
      {prompt !== null && (
        <div className="flex flex-col gap-3 rounded-xl border p-3">
          <TextAreaField
            label={t('Describe your background, or use our idea')}
            rows={2}
            maxLength={LONGEST_PROMPT}
            placeholder={t(AI_BACKGROUND_IDEA)}
            value={prompt}
            onChange={setPrompt}
          />
          <Button type="button" size="sm" disabled={!!running} onClick={create}>
            {running === 'create' && <Spinner />}
            {running === 'create' ? t('Creating your background…') : t('Create background')}
          </Button>
        </div>
      )}
      {failure?.revision === revision && (
        <BackgroundProblem
          message={failure.message}
          retry={failure.job === 'upload' ? chooseFile : undefined}
        />
      )}
    </div>
  )
}
