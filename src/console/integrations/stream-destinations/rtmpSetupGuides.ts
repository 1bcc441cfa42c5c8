/*
 * Holds the setup help of each RTMP platform as data: where the two values are found, the steps
 * that lead there and sometimes a note. The `Record` type makes the compiler demand an entry for
 * each `RtmpPlatform`. The components translate the strings when they render them.
 */
import { text } from '@/lib/language/translate'
import type { RtmpPlatform } from '@/lib/streamPlatforms'

/** Where on a platform the two values are found. */
export interface RtmpSetupGuide {
  /**
   * Also put into sentences such as "Paste from {source}", so it has to read well in the middle of
   * one.
   */
  source: string
  /**
   * Rendered as a numbered list, so the order counts.
   */
  steps: readonly string[]
  /**
   * Without it no paragraph is rendered.
   */
  defaultNote?: string
}

/**
 * The closing step of the guides that have both values copied.
 */
const COPY_BOTH = text('Copy the server URL and the stream key.')
const NEW_KEY_EACH_TIME = text(
  'This platform may issue a new key for each event. Replace the saved one before you go live.',
)

export const RTMP_SETUP_GUIDES: Record<RtmpPlatform, RtmpSetupGuide> = {
  youtube: {
    source: 'YouTube Studio',
    steps: [text('Choose Create, then Go live.'), text('Open the Stream tab.'), COPY_BOTH],
    defaultNote: text('The first time, YouTube can take a day to enable live streaming for a channel.'),
  },
  facebook: {
    source: 'Facebook Live Producer',
    steps: [
      text('Choose Go live, then Streaming software.'),
      text('Turn on the persistent stream key.'),
      COPY_BOTH,
    ],
  },
  twitch: {
    source: 'Twitch Creator Dashboard',
    steps: [text('Open Settings, then Stream.'), text('Copy the primary stream key.')],
  },
  linkedin: {
    source: 'LinkedIn Live Studio',
    steps: [
      text('Select your event, then Prepare to go live.'),
      text('Choose the region nearest to you.'),
      COPY_BOTH,
    ],
    defaultNote: NEW_KEY_EACH_TIME,
  },
  x: {
    source: 'X Media Studio',
    steps: [text('Open Producer, then Sources.'), text('Create an RTMP source.'), COPY_BOTH],
  },
  custom: {
    source: text('your provider'),
    steps: [text('Open the encoder or RTMP settings of your provider.'), COPY_BOTH],
  },
}
