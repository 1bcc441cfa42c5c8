/*
 * Builds the toast options for what can happen to a share: denied beforehand, rejected by the
 * room, not published, live, or stopped. The functions only return options, and showing them is up
 * to the caller. Fixed texts are kept untranslated and pass through translate in notice or failure
 * when a toast is built. Texts that contain a name are translated with that name on the spot and
 * override or bypass those two helpers. The tables are keyed by type or reason, so a new case
 * usually means a new entry and no new branch.
 */
import { text, translate } from '@/lib/language/translate'
import type { ScreenShareType } from '@/lib/platform/desktopScreenShare'
import { AUDIO_FIDELITY, type AudioFidelity } from '@/lib/settings/features'
import type { ShowToastOptions } from '@/lib/toasts/toast'
import {
  describeSharedAudioSettings,
  explainMissingSound,
  screenAudioSupportKind,
} from '@/realtime/local-media/screen/screenSupport'
import type { ShareDenial } from './shareRights'

/**
 * Takes untranslated texts, since it translates both itself. Durations are in milliseconds, so a
 * notice stays for 3.5 seconds unless told otherwise.
 */
const notice = (title: string, description: string, duration = 3_500): ShowToastOptions => ({
  title: translate(title),
  description: translate(description),
  duration,
})
/**
 * The variant comes after the spread and the duration is fixed at 6 seconds, so a caller who wants
 * another value has to override it in the result, as rejectionNotice does with variant.
 */
const failure = (title: string, description: string): ShowToastOptions => ({
  ...notice(title, description, 6_000),
  variant: 'destructive',
})

const UNAVAILABLE = text('Screen sharing is unavailable')
const STOPPED = text('Screen sharing stopped')
const NOT_STARTED = text("Couldn't start screen share")
const NOT_VERIFIED = text("Couldn't verify screen sharing")
const SOUND_NOT_LIVE = text('Computer audio could not go live')
const DEMOTED = text(
  'You can no longer share your screen in this session unless the host makes you an admin again.',
)
const NOT_ALLOWED = text("Your current role or the host's settings don't allow you to share right now.")

/** The notices that always read the same. */
export const SHARE_NOTICES = {
  // Elements is only suggested to people who have it, so the caller has to pass whether they do.
  unsupported: ({ hasElements }: { hasElements: boolean }) =>
    failure(
      text("Screen sharing isn't available here"),
      hasElements
        ? text(
            "This device can't share its screen. To show a photo or a PDF, open Elements and add “Image / File”. To share a screen, join from a desktop browser (Chrome, Edge, or Firefox).",
          )
        : text(
            "This device can't share its screen. To share one, join from a desktop browser (Chrome, Edge, or Firefox).",
          ),
    ),
  ready: () =>
    notice(
      text('Screen sharing is ready'),
      text('Room permissions finished loading. Press Alt+S or click Share again to share your screen.'),
    ),
  noSound: () =>
    notice(
      text('No audio to share'),
      text(
        'Your source is not sharing audio. Try again and tick "Share tab audio" or "Share system audio" in the browser prompt, then pick something that is playing sound.',
      ),
      8_000,
    ),
  failed: () =>
    failure(
      text('Screen sharing failed'),
      text("We couldn't finish starting your screen share. Please try again."),
    ),
  soundStopped: () => notice(text('Shared audio stopped'), text('Your screen is still being shared.'), 3_000),
  // Someone who runs the room is told of another person who runs it too, where an attendee is told
  // of the host.
  endedByRoom: ({ runsRoom }: { runsRoom: boolean }) =>
    notice(
      STOPPED,
      runsRoom
        ? text('Somebody who also runs this room stopped your share or took over the stage.')
        : text('The host stopped your share or took over the stage.'),
      6_000,
    ),
  moved: () =>
    notice(STOPPED, text('You are in another room now. You can share your screen here again.'), 6_000),
  nextSession: () =>
    notice(STOPPED, text('The next session has begun. You can share your screen here again.'), 6_000),
  lost: () => failure(STOPPED, text('The connection of your share was lost. You can try sharing again.')),
  recovered: () => notice(text('Screen share is live'), text('Your share is connected again.')),
  notFrozen: () =>
    failure(text("Couldn't freeze your screen"), text('Viewers still see it live. Please try again.')),
  notResumed: () =>
    failure(
      text("Couldn't resume your screen"),
      text('Viewers still see the frozen picture. Please try again.'),
    ),
}

export function denialNotice(denial: ShareDenial): ShowToastOptions {
  // Loading is no refusal yet, so it gets a calm notice with a hint to try again. Returning here
  // also narrows the type, so that the lookup below needs texts for the three other denials only.
  if (denial === 'loading')
    return notice(
      text('Still loading room permissions'),
      text('Please wait a moment and press Alt+S or click Share again.'),
    )
  const reasons = {
    locked: text('Host locked your controls'),
    demoted: DEMOTED,
    'not-allowed': text('Attendees cannot share their screen in this session.'),
  }
  return notice(UNAVAILABLE, reasons[denial])
}

/** Says that somebody else is sharing. People who may take over get a button for it. */
export function busyNotice(presenterName: string | null, takeOver?: () => void): ShowToastOptions {
  // An empty name falls back too, not just null. The fallback is translated first because it is
  // inserted into a sentence that is itself translated.
  const name = presenterName || translate('Another participant')
  if (!takeOver) {
    return {
      variant: 'destructive',
      title: translate('Someone is already sharing'),
      description: translate('{name} has the share slot right now.', { name }),
    }
  }
  // With a takeOver callback the toast is a choice and not an error: it has no destructive
  // variant, stays for 12 seconds, and calls takeOver only when its button is pressed.
  return {
    title: translate('{name} is sharing their screen', { name }),
    description: translate("Taking over stops {name}'s share and puts your screen on the stage.", { name }),
    duration: 12_000,
    action: { label: translate('Take over'), onClick: takeOver },
  }
}

/**
 * The rejections that have a text of their own, by the reason the room gives. Any other reason
 * yields undefined here and gets the general title in rejectionNotice.
 */
const REJECTIONS = new Map<string, [title: string, description: string]>([
  [
    'invalid_share_uid',
    [NOT_VERIFIED, text("We couldn't match your screen share to this meeting. Please try again.")],
  ],
  ['stage_closed', [NOT_STARTED, text('This room has closed')]],
  ['already_sharing', [text('Screen share is busy'), text('Another participant is already sharing.')]],
  [
    'verification_unavailable',
    [NOT_VERIFIED, text("The meeting server couldn't confirm your screen sharing access. Please try again.")],
  ],
  [
    'presenter_repromotion_required',
    [
      text('Presenter access needs a refresh'),
      text('Ask the host to remove and re-add you to the stage so you can share after reconnecting.'),
    ],
  ],
  ['demoted_from_admin', [UNAVAILABLE, DEMOTED]],
  ['disabled_by_host', [UNAVAILABLE, NOT_ALLOWED]],
])
/**
 * Reasons that are told as a server out of reach. The split makes a list, so includes compares
 * whole reasons and not parts of them. They matter only for reasons without an entry in
 * REJECTIONS.
 */
const UNREACHED =
  'timeout socket_error socket_not_connected not_connected emit_failed empty_response not_joined reservation_missing session_changed'.split(
    ' ',
  )

/** The room's no to a share. */
export interface ShareRejection {
  reason?: string
  screenShare?: { presenterName: string | null }
}

/**
 * A rejection without a reason counts as empty_response. That is in UNREACHED and not in
 * REJECTIONS, so the person reads that the share couldn't start and that the server couldn't be
 * reached.
 */
export function rejectionNotice(
  { reason = 'empty_response', screenShare }: ShareRejection,
  audioOnly: boolean,
): ShowToastOptions {
  // Handled before the table because it is a notice and not a failure. It reads the same for a
  // share of sound alone.
  if (reason === 'share_ended')
    return notice(STOPPED, text('Your share ended before it went live. You can try sharing again.'), 6_000)
  const advice = UNREACHED.includes(reason)
    ? text("We couldn't reach the server. Please try again.")
    : text('Check your meeting connection and try again.')
  const [title, description] = REJECTIONS.get(reason) ?? [NOT_STARTED, advice]
  // Stays falsy for other reasons and for a null or empty name, and spreading a falsy value below
  // adds nothing. The description from the table then remains.
  const name = reason === 'already_sharing' && screenShare?.presenterName
  // The order of the spreads matters, as later ones win. For already_sharing with a known name and
  // audioOnly, the title is SOUND_NOT_LIVE and the description names the presenter. The last
  // spread takes the destructive variant away again for two reasons, while their 6 seconds stay.
  return {
    ...failure(audioOnly ? SOUND_NOT_LIVE : title, description),
    ...(name && { description: translate('{name} is already sharing.', { name }) }),
    ...(['invalid_share_uid', 'stage_closed'].includes(reason) && { variant: undefined }),
  }
}

export const notPublishedNotice = (audioOnly: boolean): ShowToastOptions =>
  audioOnly
    ? failure(
        SOUND_NOT_LIVE,
        text("We couldn't share your computer audio. Check your connection and try sharing again."),
      )
    : failure(
        text('Screen share could not go live'),
        text("We couldn't share your screen. Check your connection and try sharing again."),
      )

/**
 * Has an entry for each ScreenShareType, so liveNotice can look up without a fallback.
 * inStandardQuality is a title, used in place of the normal one when Music mode can't fully apply.
 */
const LIVE: Record<ScreenShareType, { title: string; description: string; inStandardQuality: string }> = {
  screen: {
    title: text('Screen share is live'),
    description: text('Your shared screen is now visible in the room.'),
    inStandardQuality: text('Screen share is live with standard audio'),
  },
  window: {
    title: text('Window is live'),
    description: text('Your selected window is now visible in the room.'),
    inStandardQuality: text('Window is live with standard audio'),
  },
  tab: {
    title: text('Browser tab is live'),
    description: text('Your selected browser tab is now visible in the room.'),
    inStandardQuality: text('Browser tab is live with standard audio'),
  },
  'computer-audio': {
    title: text('Computer audio is live'),
    description: text(
      'Everyone hears audio from the source you picked. Your screen is not shared and your microphone is unaffected.',
    ),
    inStandardQuality: text('Computer audio is live in standard quality'),
  },
}

/** How to share sound next time, if the device can do that. */
const SOUND_ADVICE: Partial<Record<string, string>> = {
  desktopSoundOff: text('To share sound too, share again and leave "Share computer sound" on.'),
  tab: text('To share sound too, share again and tick "Share tab audio" in the browser prompt.'),
  screen: text('To share sound too, share again and tick "Share system audio", or share a browser tab.'),
  window: text('A window carries no sound. Share a browser tab or your entire screen instead.'),
}

export interface LiveShareFacts {
  type: ScreenShareType
  capture: MediaStream
  /**
   * Keeps a silent share from being reported as a shortfall when nobody asked for sound.
   */
  wantsSound: boolean
  audioQuality: AudioFidelity
  /**
   * Also decides how missing sound is explained, since explainMissingSound is told whether it is
   * there.
   */
  addVideo?: (() => void) | null
}

/** Says that a share is live, or that it is live with less sound than the person asked for. */
export function liveNotice({
  type,
  capture,
  wantsSound,
  audioQuality,
  addVideo,
}: LiveShareFacts): ShowToastOptions {
  const { title, description, inStandardQuality } = LIVE[type]
  // A falsy result is treated below as a share without sound.
  const sound = describeSharedAudioSettings(capture)
  // Only people who chose high fidelity hear about lesser sound. With channelCount 1 the reason
  // given is mono; with 2 it is speech processing. In any other quality the same capture gets the
  // plain live notice.
  if (sound && !sound.isMusicGrade && audioQuality === AUDIO_FIDELITY.HIGH_FIDELITY) {
    const why =
      sound.channelCount === 1
        ? text(
            'Your browser captured this source in mono, so Music mode cannot improve it. Sharing a browser tab usually gives stereo.',
          )
        : text('Your browser is still processing this audio for speech, so Music mode cannot fully apply.')
    return notice(inStandardQuality, why, 7_000)
  }
  // From here on sound is missing and was wanted, which is what the notice below relies on.
  if (sound || !wantsSound) return notice(title, description, type === 'computer-audio' ? 4_500 : 3_500)
  // A capture may have no video track, hence the null. Kinds without an entry in SOUND_ADVICE give
  // undefined, which leads to the general explanation.
  const advice = SOUND_ADVICE[screenAudioSupportKind(capture.getVideoTracks()[0] ?? null, type)]
  // The button to add a video appears only when there is no advice on sharing again with sound,
  // and only if the caller passed addVideo.
  return {
    ...notice(text('Your share is live without sound'), advice ?? explainMissingSound(!!addVideo), 10_000),
    ...(!advice && addVideo && { action: { label: translate('Add a video'), onClick: addVideo } }),
  }
}
