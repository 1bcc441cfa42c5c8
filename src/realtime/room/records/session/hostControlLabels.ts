import { text } from '@/lib/language/text'

/** How the room's controls are called in the assistant's answers and questions. */
export const HOST_CONTROL_LABELS: Readonly<Record<string, string>> = {
  allowGuestChat: text('guest chat'),
  chatDisabledForAll: text('chat off for everyone'),
  allowGuestScreenShare: text('guest screen sharing'),
  allowGuestReactions: text('guest reactions'),
  allowGuestRaiseHand: text('raise hand'),
  allowGuestWhiteboard: text('guest whiteboard'),
  allowGuestLaserPointer: text('guest laser pointer'),
  allowGuestAnnotate: text('guest drawing'),
  guestCanMute: text('guests can unmute themselves'),
  autoAdmitRegistered: text('auto-admit registered guests'),
  waitingRoomEnabled: text('waiting room'),
  muteAll: text('mute all'),
  meetingLocked: text('meeting lock'),
  muteGuestsOnEntry: text('mute guests on entry'),
}
