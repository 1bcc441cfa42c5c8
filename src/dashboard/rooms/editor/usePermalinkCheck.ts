import { useEffect, useEffectEvent, useState } from 'react'

const TYPING_PAUSE_MS = 350

/** Asks the server whether an address is taken. A late answer counts only for its own address. */
export function usePermalinkCheck(slug: string, isFree?: (slug: string) => Promise<boolean>) {
  const [answers, setAnswers] = useState<ReadonlyMap<string, 'free' | 'taken' | 'unknown'>>(new Map())
  const isDue = slug !== '' && isFree !== undefined && !answers.has(slug)
  const ask = useEffectEvent(async () => {
    // If the check fails, the server decides when the room is saved.
    const answer = await isFree?.(slug).then(
      (free) => (free ? 'free' : 'taken'),
      () => 'unknown' as const,
    )
    setAnswers((known) => new Map(known).set(slug, answer ?? 'unknown'))
  })
  useEffect(() => {
    if (!isDue) return undefined
    const timer = setTimeout(() => void ask(), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [slug, isDue])
  return isDue ? 'checking' : (answers.get(slug) ?? 'unknown')
}
