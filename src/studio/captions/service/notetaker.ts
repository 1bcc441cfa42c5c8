import { requestJson } from '@/lib/api/requestJson'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { writeToHost } from '../../panels/chat/writeToHost'
import type { Studio } from '../../state/Studio'

/** Ends the transcription agent for the whole room, until somebody asks for it again. */
async function stopNotetaker(studio: Studio): Promise<void> {
  const channelName = studio.entry.get().room.key
  try {
    await requestJson('/agora/stt/stop', {
      method: 'POST',
      body: { channelName },
      headers: admissionGrantHeaders(channelName),
    })
    logger.info('[Notetaker] STT agent stopped')
  } catch (error) {
    logger.error('[Notetaker] Failed to stop:', error)
    toast.error(translate('The AI Notetaker could not be turned off. Please try again.'))
  }
}

/** Those who run the room stop the notetaker themselves; everybody else asks the host in a private message. */
export function requestNotetakerOff(studio: Studio): void {
  if (studio.role.get().canManage) void stopNotetaker(studio)
  else if (writeToHost(studio, translate('Could you please turn off the AI Notetaker?')))
    toast.success(translate('Your request is on its way to the host.'))
  else toast.error(translate("The host can't be messaged right now."))
}
