import { isMeetingSoundOff } from '@/stage/audio/meetingSound'

interface Mutable {
  setMuted: (isMuted: boolean) => void
}

/** Mutes the player on this page while the meeting's sound is off. The room's mute stays. */
export function silencedWithMeeting<Player extends Mutable>(player: Player, signal: AbortSignal): Player {
  let isMuted = false
  const apply = () => player.setMuted(isMuted || isMeetingSoundOff.get())
  signal.addEventListener('abort', isMeetingSoundOff.subscribe(apply))
  if (isMeetingSoundOff.get()) apply()
  return {
    ...player,
    setMuted(wanted: boolean) {
      isMuted = wanted
      apply()
    },
  }
}
