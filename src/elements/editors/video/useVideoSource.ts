import { useState } from 'react'
import { recordOf, firstText } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { text } from '@/lib/language/translate'
import { parseEmbeddedVideoUrl, youtubeThumbnailUrl } from '@/lib/links/embeddedVideo'
import { logger } from '@/lib/logging/logger'
import { VIDEO_MAX_UPLOAD_MB, type VideoPayload } from '../../records/media/video'
import { useClipSource } from '../clips/useClipSource'
import { assetRecordOf } from '../media-library/assets'
import type { FileRules, PickedFile } from '../shared/files/mediaFiles'
import { useFileUpload } from '../shared/files/useFileUpload'
import type { ElementDraft } from '../shared/useElementDraft'

const VIDEO_RULES: FileRules = {
  types: ['video/mp4', 'video/quicktime', 'video/webm'],
  extensions: [],
  maxMb: VIDEO_MAX_UPLOAD_MB,
  unsupported: () => text('Unsupported format. Please use MP4, MOV, or WebM.'),
}
const NOT_LISTED = text(
  'Video uploaded, but adding it to your Library failed. Tap Retry or save this element to keep it in your Library.',
)
const NO_THUMBNAIL = { thumbnail_url: '' }

const thumbnailOf = ({ record }: PickedFile) =>
  firstText(record, 'thumbnail_url', 'thumbnailUrl') ||
  firstText(record.metadata, 'thumbnail_url', 'thumbnailUrl')

/** An upload that the media library does not list yet. */
interface Unlisted {
  address: string
  file: File
  message: string
  isRetrying: boolean
}

/** The file of a video's draft. An upload is also listed in the media library, which may refuse it for lack of room. */
export function useVideoSource(editor: ElementDraft<VideoPayload>) {
  const { draft, setError } = editor
  const source = useClipSource(editor, 'video')
  const [held, setUnlisted] = useState<Unlisted | null>(null)
  const unlisted = held?.address === draft.file_url ? held : null

  /** Lists an upload in the media library. Returns whether the draft may keep the file. */
  async function list(address: string, file: File, describe: (reason: string) => string): Promise<boolean> {
    const asset = assetRecordOf(file, address, null)
    try {
      await apiClient.entities.AssetLibrary.create({ ...asset, name: draft.name.trim() || asset.name })
      setUnlisted(null)
      return true
    } catch (error) {
      const reason = error instanceof Error ? error.message : ''
      const isFull = recordOf(error).code === 'STORAGE_LIMIT_REACHED'
      if (isFull) setError(reason)
      else logger.warn('Asset Library entry could not be created for upload:', error)
      setUnlisted(isFull ? null : { address, file, message: describe(reason), isRetrying: false })
      return !isFull
    }
  }

  const upload = useFileUpload({
    rules: VIDEO_RULES,
    onError: setError,
    async onUploaded(picked, file) {
      if (await list(picked.url, file, () => NOT_LISTED)) await source.takeFile(picked, NO_THUMBNAIL)
    },
  })

  /** Tries once more to list an upload that the library has missed. */
  async function retryListing(): Promise<void> {
    if (!unlisted || unlisted.isRetrying) return
    setUnlisted({ ...unlisted, isRetrying: true })
    const describe = (reason: string) =>
      reason || text('Library registration failed again. Please try again.')
    if (!(await list(unlisted.address, unlisted.file, describe)))
      editor.setDraft((now) => ({ ...now, file_url: '', fileUrl: '', url: '', file_size: '' }))
  }

  /** The link of a hosting service is taken as it is: nothing is asked of the service. */
  async function checkAddress(address: string) {
    const hosted = parseEmbeddedVideoUrl(address)
    if (!hosted) return source.takeAddress(address, NO_THUMBNAIL)
    const name = hosted.provider === 'youtube' ? 'YouTube Video' : 'Vimeo Video'
    source.take({ address, from: 'url', name }, { thumbnail_url: youtubeThumbnailUrl(address) })
    return null
  }

  return {
    ...source,
    upload,
    unlisted,
    retryListing,
    checkAddress,
    pick: (file: PickedFile) => void source.takeFile(file, { thumbnail_url: thumbnailOf(file) }),
    remove: () => source.remove(NO_THUMBNAIL),
  }
}

export type VideoSource = ReturnType<typeof useVideoSource>
