/*
 * Draws the whole panel over a made-up translation state and checks what clicks and keys pass on
 * to the callbacks. The callbacks are mocks, so nothing that a click asks for comes back as new
 * props or settings. Each test opens its own panel and finds the controls by their spoken names,
 * which ties the tests to the English labels.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { NO_TRANSLATION_SETTINGS } from '@protocol/room/translation'
import type { SpeechTranslationState } from '../translation/SpeechTranslationState'
import { LiveCaptionsPanel, type LiveCaptionsPanelProps } from './LiveCaptionsPanel'

afterEach(cleanup)

/**
 * Opens the panel for a guest with translation on, captions off and nothing chosen yet. `state`
 * and `props` are spread last, so a test's own values replace these.
 */
function openPanel(state: Partial<SpeechTranslationState>, props: Partial<LiveCaptionsPanelProps> = {}) {
  const calls = { setMyChoice: vi.fn(), setHostPolicy: vi.fn(), onCaptionChange: vi.fn(), onClose: vi.fn() }
  const languages = [
    { code: 'en-US', label: 'English' },
    { code: 'es-ES', label: 'Español' },
    { code: 'fr-FR', label: 'Français' },
  ]
  // French is available but missing from `allowedTargets`, so the picker has something to leave
  // out.
  const translation: SpeechTranslationState = {
    availability: { available: true, languages },
    policy: { enabled: true, allowAudio: true, allowCaptions: true, allowedTargets: ['en-US', 'es-ES'] },
    settings: NO_TRANSLATION_SETTINGS,
    transport: 'native',
    captions: [],
    speakerStatus: {},
    duckedSpeakerIds: [],
    originalSpeechVolume: 1,
    isTapping: false,
    setListening: vi.fn(),
    busy: false,
    error: null,
    status: null,
    ...calls,
    ...state,
  }
  // The panel requires these callbacks, but no test looks at them.
  const ignored = { onToggleCaptions: vi.fn(), onStopCaptions: vi.fn(), onCaptionTextSizeChange: vi.fn() }
  render(
    <LiveCaptionsPanel
      isOpen
      captionsEnabled={false}
      captionLanguage="en"
      translation={translation}
      {...calls}
      {...ignored}
      {...props}
    />,
  )
  return calls
}

const flip = (name: string) => fireEvent.click(screen.getByRole('switch', { name }))

it('offers the allowed languages, and tells translation of a pick only once captions or a voice are wanted', () => {
  const { setMyChoice, onCaptionChange } = openPanel({})
  fireEvent.click(screen.getByRole('combobox', { name: 'My language' }))
  // Of the three available languages only 'en-US' and 'es-ES' are allowed.
  expect(screen.getAllByRole('option')).toHaveLength(2)
  fireEvent.click(screen.getByRole('option', { name: 'Español' }))
  // Captions get the caption id 'es', while translation is later sent the offered code 'es-ES'.
  expect(onCaptionChange).toHaveBeenCalledWith('es')
  expect(setMyChoice).not.toHaveBeenCalled()
  flip('Turn live captions on')
  // The `captionLanguage` prop is still 'en' here, so 'es-ES' can only come from the pick that the
  // panel remembers itself.
  expect(setMyChoice).toHaveBeenCalledWith({
    language: 'es-ES',
    captions: true,
    audio: false,
    voice: 'female',
  })
})

it('keeps the rest of a choice when one thing of it changes', () => {
  const settings = {
    language: 'en-US',
    listening: { targetLang: 'en-US', audio: true, captions: true },
    speaking: { consented: true, spokenLang: 'en-US', voice: 'male' },
  } as const
  const { setMyChoice } = openPanel({ settings }, { captionsEnabled: true })
  flip('Turn translated voice off')
  fireEvent.click(screen.getByRole('button', { name: 'Turn translation off for me' }))
  // The settings have not changed between the two clicks. Both calls carry the saved voice 'male',
  // and a null language is what turns translation off.
  expect(setMyChoice.mock.calls).toEqual([
    [{ language: 'en-US', captions: true, audio: false, voice: 'male' }],
    [{ language: null, voice: 'male' }],
  ])
})

it('lets the host switch translation on, and shows no voices until then', () => {
  // Translation stays available; only the host's policy is off, which is the state where the host
  // sees the switch but no voice rows.
  const policy = { enabled: false, allowAudio: false, allowCaptions: false }
  const { setHostPolicy } = openPanel({ policy }, { isHost: true })
  expect(screen.queryByText('My voice')).toBeNull()
  flip('Turn live translation on for this meeting')
  expect(setHostPolicy).toHaveBeenCalledWith({ enabled: true, allowAudio: true, allowCaptions: true })
})

it('says who hears no translation', () => {
  openPanel({}, { hasAudience: true, isInBreakout: true })
  // `getByText` throws if nothing matches, so these calls are the checks themselves.
  screen.getByText(/own page get no translation/)
  screen.getByText(/not translated in breakout rooms/)
})

it('gives the first Escape to an open language list', () => {
  const { onClose } = openPanel({}, { translation: null })
  fireEvent.click(screen.getByRole('combobox', { name: 'My language' }))
  // The first Escape may only close the language list; the second one reaches the panel.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
})
