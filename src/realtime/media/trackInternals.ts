import type { LocalTrack } from './tracks'

/** Members that the media networks keep to themselves, and without which some things cannot be done safely. */
interface Internals {
  _muted?: boolean
  _isClosed?: boolean
  _bypassWebAudio?: boolean
  _originMediaStreamTrack?: MediaStreamTrack
}

const internalsOf = (track: LocalTrack) => track as LocalTrack & Internals

/** What the device gives, under any effect. */
export function getCaptureTrack(track: LocalTrack): MediaStreamTrack {
  return internalsOf(track)._originMediaStreamTrack ?? track.getMediaStreamTrack()
}

export const isTrackClosed = (track: LocalTrack): boolean => internalsOf(track)._isClosed === true

export const bypassesWebAudio = (track: LocalTrack): boolean => internalsOf(track)._bypassWebAudio === true

/** Mutes or unmutes even when the track believes that it already is: a call for the state it is in does nothing. */
export function setMutedAnew(track: LocalTrack, muted: boolean): Promise<void> {
  if (track.muted === muted) internalsOf(track)._muted = !muted
  return track.setMuted(muted)
}
