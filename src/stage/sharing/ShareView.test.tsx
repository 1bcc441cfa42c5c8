/*
 * Checks the cover over the sharer's own preview, before and after the first frame.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ShareView } from './ShareView'

it('the sharer’s own stage says that the picture is on its way until its first frame is there', () => {
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const screenStream = document.createElement('canvas').captureStream()
  // Without a reported surface, the own share shows its preview at once instead of asking first.
  vi.spyOn(screenStream.getVideoTracks()[0] as MediaStreamTrack, 'getSettings').mockReturnValue({})
  render(
    <ShareView
      share={{ id: 'local-screen', isLocal: true, isScreenShare: true }}
      screenStream={screenStream}
    />,
  )
  expect(screen.queryByText('Loading the shared screen')).not.toBeNull()
  // Stands for the first frame's arrival, which must take the cover away.
  fireEvent.loadedData(document.querySelector('video') as HTMLVideoElement)
  expect(screen.queryByText('Loading the shared screen')).toBeNull()
})
