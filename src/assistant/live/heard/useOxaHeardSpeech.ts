import { useEffect, useState } from 'react'
import { cutText, idText } from '@protocol/fields'
import { wordsToOxa } from '@protocol/oxa/spokenNames'
import { type OxaHeardDraft, oxaHeardListeners } from './oxaHeardListeners'

/** After a pause of this length, the speaker must say the assistant's name again. */
const UTTERANCE_GAP_MS = 4_000
const HEARD_HOLD_MS = 3_000
/** The island has room for two lines, which hold about this many characters. */
const LONGEST_SHOWN = 300

/** What one person is saying to the assistant, over one or several sentences. */
export interface Utterance {
  uid: string
  seq: OxaHeardDraft['seq']
  speaker: string
  /** The words of earlier sentences. */
  before: string
  now: string
  at: number
  /**
   * The speaker's present sentence continues an earlier one, so it needn't contain the assistant's
   * name.
   */
  continuing: boolean
}

const wordsOf = ({ before, now }: Utterance) => `${before} ${now}`.trim()

/**
 * The utterance after one more caption draft. The same object comes back if the draft isn't for the
 * assistant.
 */
export function hearDraft(current: Utterance | null, draft: OxaHeardDraft, at: number): Utterance | null {
  const uid = idText(draft.speakerUid)
  if (!uid) return current
  const { seq, text } = draft
  const addressed = wordsToOxa(text)
  if (current?.uid === uid && current.seq === seq) {
    const now = current.continuing ? text : addressed
    return now === null ? null : { ...current, now, at }
  }
  if (current?.uid === uid && at - current.at <= UTTERANCE_GAP_MS)
    return { ...current, seq, before: wordsOf(current), now: text, at, continuing: true }
  if (addressed === null) return current
  return { uid, seq, speaker: draft.speaker ?? '', before: '', now: addressed, at, continuing: false }
}

/** Who is speaking to the assistant right now, and their words so far. */
export function useOxaHeardSpeech(enabled: boolean): { speaker: string; words: string } | null {
  const [shown, setShown] = useState<Utterance | null>(null)
  useEffect(() => {
    if (!enabled) return undefined
    let current: Utterance | null = null
    let clearing: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = oxaHeardListeners.subscribe((draft) => {
      const next = hearDraft(current, draft, Date.now())
      if (next === current) return
      current = next
      setShown(next)
      clearTimeout(clearing)
      if (next) clearing = setTimeout(() => setShown(null), wordsOf(next) ? HEARD_HOLD_MS : UTTERANCE_GAP_MS)
    })
    return () => {
      unsubscribe()
      clearTimeout(clearing)
      setShown(null)
    }
  }, [enabled])
  return enabled && shown ? { speaker: shown.speaker, words: cutText(wordsOf(shown), LONGEST_SHOWN) } : null
}
