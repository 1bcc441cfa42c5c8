/*
 * Keeps a clip draft and its file in step while somebody picks, links, replaces or removes that
 * file. Uploads and links both end in one function, which writes address, origin, size, name and
 * duration in a single draft update. An upload is stored first and measured afterwards if its
 * duration is unknown, whereas a link is measured first and stored only if that succeeds. The open
 * tab is held apart from the draft, so looking at the other tab changes nothing in it.
 */
import { useState } from 'react'
import type { RawErrorMessage } from '@/lib/language/errorText'
import { text } from '@/lib/language/translate'
import { addressFields, trimOf, type ClipSource, type Trim } from '../../records/media/playback'
import type { FileSource } from '../shared/files/ElementFileField'
import { formatMediaFileSize, probeMediaDuration, type PickedFile } from '../shared/files/mediaFiles'
import type { ElementDraft } from '../shared/useElementDraft'

type ClipDraft = ClipSource & { playback: Trim }

const UNLOADABLE = {
  audio: text('Could not load audio. Check if URL is accessible.'),
  video: text('Could not load video. Check if URL is accessible.'),
}

interface ClipFile {
  address: string
  from: ClipSource['src_type']
  /** For a draft that has no name yet. */
  name?: string
  size?: string
  seconds?: number
}

/**
 * The trim covers the whole clip: 42.5 seconds gives start 0 and end 42.5. An unknown length of 0
 * gives an end of null, not a trim of no length.
 */
const withDuration = <Draft extends ClipDraft>(draft: Draft, seconds: number): Draft => ({
  ...draft,
  duration: seconds,
  playback: { ...draft.playback, start_at: 0, end_at: seconds || null },
})

/** The draft as it is stored. An end that is not after the start is dropped. */
export const withSoundTrim = <Draft extends ClipDraft>(draft: Draft): Draft => ({
  ...draft,
  playback: { ...draft.playback, ...trimOf(draft.playback) },
})

/** Gives the draft of a video or a sound its file. Another file starts untrimmed. */
export function useClipSource<Draft extends ClipDraft>(
  { draft, setDraft, setError }: ElementDraft<Draft>,
  kind: 'audio' | 'video',
) {
  const [tab, setTab] = useState<FileSource>(draft.src_type === 'url' ? 'url' : 'upload')

  function take({ address, from, name = '', size = '', seconds = 0 }: ClipFile, more: Partial<Draft> = {}) {
    setError(null)
    setDraft((held) => {
      // A name that the draft already has wins over the file's name; one of spaces alone counts as
      // missing.
      const source = {
        ...addressFields(address),
        src_type: from,
        file_size: size,
        name: held.name.trim() ? held.name : name,
      }
      // The order matters: `more` may override the source fields, but duration and trim are set
      // last and win over both.
      return withDuration({ ...held, ...source, ...more }, seconds)
    })
  }

  async function takeFile({ url, name, sizeBytes, duration }: PickedFile, more?: Partial<Draft>) {
    const size = sizeBytes > 0 ? formatMediaFileSize(sizeBytes) : ''
    take({ address: url, from: 'upload', name, size, seconds: duration }, more)
    if (duration > 0) return
    const probed = await probeMediaDuration(url, kind)
    // The probe takes time, and another file may have been chosen meanwhile. Comparing addresses
    // keeps a late result from resetting the trim of the newer file. A failed probe leaves the
    // duration at 0.
    if ('seconds' in probed)
      setDraft((held) => (held.file_url === url ? withDuration(held, probed.seconds) : held))
  }

  /** Returns what is wrong with the address, or takes it. */
  async function takeAddress(address: string, more?: Partial<Draft>): Promise<RawErrorMessage> {
    const probed = await probeMediaDuration(address, kind)
    if ('failure' in probed)
      return probed.failure === 'timeout'
        ? text('URL could not be reached. Please check the link.')
        : UNLOADABLE[kind]
    take({ address, from: 'url', seconds: probed.seconds }, more)
    return null
  }

  const isFromAddress = draft.src_type === 'url'
  const isAddressTab = tab === 'url'
  return {
    take,
    takeFile,
    takeAddress,
    // An empty address clears the file, its size and its trim, while the origin and a name already
    // given stay.
    remove: (more?: Partial<Draft>) => take({ address: '', from: draft.src_type }, more),
    /** Whether the open tab is the one that the file came from. */
    isCardShown: !!draft.file_url && isFromAddress === isAddressTab,
    canReplace: tab === 'upload',
    typedAddress: isFromAddress ? draft.file_url : '',
    tabs: { source: tab, onSourceChange: setTab },
  }
}
