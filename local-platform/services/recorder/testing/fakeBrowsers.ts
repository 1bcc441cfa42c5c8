import { vi } from 'vitest'
import { passMoment } from '../../../passMoment'
import * as browsers from '../capture/openCapturingBrowser'
import type { CapturedPacket, CaptureFormat } from '../capture/packets'

const bytes = (hex: string) => new Uint8Array(Buffer.from(hex, 'hex'))

const FORMAT: CaptureFormat = {
  video: {
    codec: 'avc',
    decoderConfig: {
      codec: 'avc1.42c01f',
      codedWidth: 1280,
      codedHeight: 720,
      description: bytes('0142c01fffe100126742c01f8c8d402802dd350101010784423501000468ce3c80'),
    },
  },
  audio: { codec: 'opus', decoderConfig: { codec: 'opus', sampleRate: 48_000, numberOfChannels: 2 } },
}

/** A tenth of a second: a frame that only looks like one, and silence. */
function packetsAt(atMs: number, isKey: boolean): CapturedPacket[] {
  const silence = { track: 'audio', isKey: true, durationMs: 20, data: bytes('fcfffe') } as const
  return [
    { track: 'video', isKey, atMs, durationMs: 100, data: bytes(isKey ? '0000000265b8' : '00000002419a') },
    ...[0, 20, 40, 60, 80].map((laterMs) => ({ ...silence, atMs: atMs + laterMs })),
  ]
}

function fakeBrowser({ address, onPackets, onLost }: browsers.BrowserWish) {
  let tenths = 0
  return {
    readyToken: new URL(address).searchParams.get('recorderReady') ?? '',
    isClosed: false,
    /** A test lets it show the room late. */
    caughtUp: Promise.resolve(),
    crash: () => onLost('It has crashed.'),
    /** Delivers that much of a capture at once, with a key frame at every full second. */
    captures(seconds: number) {
      for (const end = tenths + seconds * 10; tenths < end; tenths += 1)
        onPackets(packetsAt(tenths * 100, tenths % 10 === 0), FORMAT)
      passMoment()
    },
  }
}

/** For tests: lets the platform capture rooms without Chromium. The list grows with each browser that it opens. */
export function fakeBrowsers(): ReturnType<typeof fakeBrowser>[] {
  const opened: ReturnType<typeof fakeBrowser>[] = []
  vi.stubEnv('CHROMIUM_PATH', process.execPath)
  vi.spyOn(browsers, 'openCapturingBrowser').mockImplementation(async (wish) => {
    const browser = fakeBrowser(wish)
    opened.push(browser)
    return {
      startCapturing: async () => {},
      catchUp: () => browser.caughtUp,
      close: async () => void (browser.isClosed = true),
    }
  })
  return opened
}
