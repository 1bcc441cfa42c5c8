import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, it } from 'vitest'
import { createLive } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { RealtimeSessionContext } from '@/realtime/engine/useRealtimeSession'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import { LiveStage } from './LiveStage'

afterEach(cleanup)

it("offers a share's buttons also where the share is only heard", () => {
  const audioTrack = {
    play() {},
    stop() {},
    setVolume() {},
    getMediaStreamTrack() {},
  } as unknown as RemoteAudioTrack
  const sound = { uid: '9', audioTrack, hasVideo: false, ownerUid: '3' }
  const session = createLive({ ...DEFAULT_SESSION, remoteAuxAudio: [sound] })
  render(
    <RealtimeSessionContext value={session}>
      <LiveStage layout="gallery" shareActions={<button>Stop this share</button>} />
    </RealtimeSessionContext>,
  )
  screen.getByText('Someone is sharing computer audio')
  screen.getByRole('button', { name: 'Stop this share' })
})
