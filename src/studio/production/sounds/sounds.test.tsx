/*
 * Tests the player alone, then the dialog from a refused answer to a saved sound. Playback is
 * stubbed, so only state and calls are checked.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { AISoundGeneratorDialog } from './AISoundGeneratorDialog'
import { SoundPlayer } from './SoundPlayer'
import type { SoundProvider } from './soundRequest'

it('plays one sound at a time, and none that the browser refuses', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const player = new SoundPlayer()
  const press = (id: string, playback = {}) => {
    player.toggle({ id, url: `/${id}.mp3`, playback })
    return player.get().playingId
  }
  // The second press of 'bell' stops it, hence null and only two calls to `play`. 'rain' sets
  // neither a loop nor a type and is expected to loop.
  expect([press('rain'), press('bell', { loop: false }), press('bell')]).toEqual(['rain', 'bell', null])
  expect(play.mock.contexts.map((audio) => (audio as HTMLAudioElement).loop)).toEqual([true, false])
  play.mockRejectedValue(new Error('Not allowed'))
  press('rain')
  // The refusal arrives asynchronously, after `toggle` has already set the id.
  await vi.waitFor(() => expect(player.get().playingId).toBeNull())
})

it('asks the provider in words, takes no answer without a file, and hands over what is saved', async () => {
  // The first answer lacks a URL and must fail; later ones succeed.
  const generate = vi.fn<SoundProvider>().mockResolvedValueOnce({}).mockResolvedValue({ url: '/made.mp3' })
  const keep = vi.fn<() => boolean>(() => true)
  render(
    <AISoundGeneratorDialog isOpen onGenerateSound={generate} onSoundGenerated={keep} onClose={() => {}} />,
  )
  // Waits for the button, whose name changes while generating.
  const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))
  await press('Rain')
  await press('Generate Sound')
  await screen.findByText('AI audio generation failed.')
  await press('Generate Sound')
  await press('Save Sound')
  expect(generate.mock.lastCall?.[0].prompt).toBe(
    'Generate a medium intensity natural sounding rain sound effect that lasts approximately 3 seconds',
  )
  expect(keep).toHaveBeenCalledWith({ name: 'Rain', url: '/made.mp3', sound_type: 'ambient' })
})
