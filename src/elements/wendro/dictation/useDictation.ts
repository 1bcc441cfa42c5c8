import { useEffect, useRef, useState } from 'react'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/text'
import { findSpeechRecognition } from '@/lib/platform/speechRecognition'
import { createDictationController, type DictationController } from './createDictationController'
import { openChimeContext, playReadyChime } from './playReadyChime'

export type DictationState = 'idle' | 'starting' | 'listening' | 'stopping'

function describeError(code: string): string {
  if (code === 'not-allowed' || code === 'service-not-allowed')
    return text('Microphone permission denied. Allow mic access in your browser to dictate.')
  return code === 'audio-capture'
    ? text('No microphone found. Connect a mic to dictate.')
    : text('Voice input failed. Check your connection and try again.')
}

/** Dictation into a text box: spoken words follow what it held when the dictation began. */
export function useDictation(box: { value: string; setValue: (value: string) => void; focus: () => void }) {
  const [state, setState] = useState<DictationState>('idle')
  const [error, setError] = useState('')
  const controller = useRef<DictationController>(null)
  const chime = useRef<AudioContext>(null)
  useEffect(
    () => () => {
      controller.current?.cancel()
      void chime.current?.close().catch(() => {})
      chime.current = null
    },
    [],
  )

  function forget() {
    controller.current = null
    setState('idle')
  }

  function start() {
    const typed = box.value.trim()
    let hasChimed = false
    controller.current = createDictationController({
      SpeechRecognition: findSpeechRecognition(),
      lang: getIntlLocale('en-US'),
      onStarting: () => setState('starting'),
      onStart() {
        setState('listening')
        if (!hasChimed) void playReadyChime(chime.current)
        hasChimed = true
        box.focus()
      },
      onTranscript: (words) => box.setValue(typed ? `${typed} ${words}` : words),
      onError: (code) => setError(describeError(code)),
      onEnd() {
        forget()
        box.focus()
      },
    })
    if (!controller.current) return box.focus()
    chime.current ??= openChimeContext()
    setError('')
    controller.current.start()
  }

  return {
    isOffered: !!findSpeechRecognition(),
    state,
    /** An English sentence; empty when nothing went wrong. */
    error,
    toggle(): void {
      if (!controller.current) return start()
      setState('stopping')
      controller.current.stop()
    },
    /** Ends a dictation at once: words that came late would overwrite what happens to the box next. */
    cancel(): void {
      controller.current?.cancel()
      forget()
    },
  }
}
