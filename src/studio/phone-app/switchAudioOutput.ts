/*
 * Switches the meeting's sound between the loudspeaker and the other outputs when somebody presses
 * the button. With the voice engine on, the engine changes the route; otherwise the phone's audio
 * session does. Both ways work out the target from where the sound is now, and store the choice
 * only after the phone accepted it. Every other outcome ends in a toast that says why.
 */
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { text, translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import {
  getAudioSessionInfo,
  isAudioSessionAvailable,
  isIosSpeakerOutputPreferred,
  setAudioSessionSpeaker,
  setIosSpeakerOutputPreference,
  type AudioSessionInfo,
} from '@/lib/platform/audioSession'
import { NATIVE_CALL_TIMEOUT_MS } from '@/lib/platform/nativeVoice'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** `hasSession`: without the voice engine, the phone's audio session can do the switching. */
export const audioOutputOf = studioPart(() =>
  createLiveRecord({
    isSpeakerOn: isIosSpeakerOutputPreferred(),
    isSwitching: false,
    hasSession: isAudioSessionAvailable(),
  }),
)

const tell = (title: string, description: string, variant?: 'destructive') =>
  void toast(translate(title), { description: translate(description), variant })

const tellNotSwitched = () =>
  tell(
    text('Could not switch audio output'),
    text('Your phone did not apply the change. Try rejoining the meeting.'),
    'destructive',
  )

/** The opposite of where the sound really is, which iOS changes by itself. */
const nextSpeakerTarget = (info: AudioSessionInfo | null, isSpeakerOn: boolean) =>
  info?.receiverRouting === true || !(info?.speakerOn ?? isSpeakerOn)

/**
 * Both are written together: the record serves this page, and the stored preference is what a new
 * record starts from.
 */
function remember(studio: Studio, isSpeakerOn: boolean) {
  audioOutputOf(studio).patch({ isSpeakerOn })
  setIosSpeakerOutputPreference(isSpeakerOn)
}

async function switchInEngine(studio: Studio) {
  const { nativeAudioRoute: route, setNativeVoiceRoute } = studio.media.get()
  // From any known route but the loudspeaker the sound goes to the loudspeaker. The remembered
  // choice counts only while no route is reported.
  const toSpeaker = route ? route.kind !== 'speaker' : !audioOutputOf(studio).get().isSpeakerOn
  // Compared with `false` on purpose: without a list of outputs the result is `undefined`, and the
  // switch is still tried. With `['speaker']` while on the speaker, no other kind is found, so it
  // stops here.
  if (route?.available?.some((kind) => (kind === 'speaker') === toSpeaker) === false)
    return tell(
      text('No other audio output available'),
      text('Connect a headset to change where you hear the meeting.'),
    )
  if (await setNativeVoiceRoute(toSpeaker ? 'speaker' : 'earpiece', { allowExternal: !toSpeaker }))
    return remember(studio, toSpeaker)
  // Read again, because a call may have interrupted the meeting while the engine was working.
  if (!studio.media.get().nativeVoiceCallInterrupted) return tellNotSwitched()
  tell(
    text('Meeting audio is paused'),
    text('Tap the mic to bring meeting audio back, then choose where you hear it.'),
  )
}

async function switchInAudioSession(studio: Studio) {
  const output = audioOutputOf(studio)
  // Question and switch form one promise, so a single deadline covers both.
  const switching = getAudioSessionInfo().then(async (info) => {
    const toSpeaker = nextSpeakerTarget(info, output.get().isSpeakerOn)
    return { toSpeaker, ...(await setAudioSessionSpeaker(toSpeaker, { userInitiated: true })) }
  })
  const outcome = await withDeadline(switching, NATIVE_CALL_TIMEOUT_MS)
  if (outcome === TIMED_OUT) return tellNotSwitched()
  // Comes before the check of `applied`, so that a failed switch also updates whether a session
  // can do it.
  output.patch({ hasSession: outcome.supported })
  if (!outcome.applied) return tellNotSwitched()
  remember(studio, outcome.toSpeaker)
  // A deferred switch counts as applied and is remembered, but can't be heard yet, hence the
  // toast.
  if (!outcome.deferred) return
  tell(
    outcome.toSpeaker ? text('Speaker saved') : text('Earpiece saved'),
    text('Your headphones are connected. This applies when they disconnect.'),
  )
}

/** Moves the meeting's sound to the loudspeaker, or away from it. */
export async function switchAudioOutput(studio: Studio): Promise<void> {
  const output = audioOutputOf(studio)
  // Nothing is awaited between this check and the patch, so two quick presses can't both get
  // through.
  if (output.get().isSwitching) return
  output.patch({ isSwitching: true })
  await (studio.media.get().nativeVoiceMode ? switchInEngine(studio) : switchInAudioSession(studio))
  output.patch({ isSwitching: false })
}
