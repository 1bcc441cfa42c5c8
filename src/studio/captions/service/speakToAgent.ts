import { LOCAL_MEDIA_APP_ID } from '@protocol/mediaSignaling'
import { createStillWanted } from '@/lib/async/stillWanted'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watchAll } from '../../state/watch'
import { captionLanguage } from '../captionPreferences'
import { recognizeOwnSpeech } from './recognizeOwnSpeech'

/**
 * Tells the running agent which language this person speaks. The agent of the local media network hears no sound, so
 * there it also gets the words that the browser recognizes, while the microphone is on.
 */
function speakToAgent(studio: Studio, signal: AbortSignal): void {
  const { room, media, mediaAccess } = studio
  const recognitions = createStillWanted(signal)
  const readFacts = () => {
    const access = mediaAccess.get()
    const isLocal = access.at === 'granted' && access.pass.appId === LOCAL_MEDIA_APP_ID
    return {
      language: captionLanguage.get(),
      isInRoom: room.get().isRoomJoinConfirmed,
      needsEars: isLocal && media.get().joined && !media.get().isMuted,
    }
  }
  watchAll(
    [captionLanguage, room, media, mediaAccess],
    readFacts,
    ({ language, isInRoom, needsEars }) => {
      const wanted = recognitions.begin()
      if (!isInRoom) return
      const { emitMyLanguage, socket } = room.get()
      emitMyLanguage(language)
      if (needsEars) recognizeOwnSpeech(language, (words) => socket?.emit('speech:recognized', words), wanted)
    },
    signal,
  )
}

export default service(speakToAgent)
