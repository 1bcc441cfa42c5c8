import { createLiveRecord } from '@/lib/live/Live'
import { studioPart } from '../state/studioPart'

/** What microphone and camera are to be once the media session has joined. Until then the buttons change these. */
export const deviceWishesOf = studioPart(({ entry }) => {
  const { isMicOn, isCameraOn } = entry.get()
  return createLiveRecord({ isMicOn, isCameraOn })
})
