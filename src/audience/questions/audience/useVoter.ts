/*
 * Settles under which id somebody votes and recognises that id among a question's voters, either
 * as it is or as a digest.
 */
import { useEffect, useState } from 'react'
import type { QaQuestion } from '@protocol/room/questions'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { digestSha256 } from '@/lib/safety/sha256'

const STORAGE_KEY = 'halvo-question-voter'

/**
 * Pads each byte to two digits: 5 becomes '05'.
 */
const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

function anonymousVoterId(): string {
  const id =
    readStorageItem('localStorage', STORAGE_KEY) ||
    `anon-${toHex(crypto.getRandomValues(new Uint8Array(12)))}`
  writeStorageItem('localStorage', STORAGE_KEY, id)
  return id
}

/**
 * Lowercased first, so the spelling of an address does not change its digest.
 */
const digestOf = (id: string) => digestSha256(new TextEncoder().encode(id.toLowerCase()))

/** Who votes: the typed email address, else this browser. Lists hold only addresses' digests. */
export function useVoter(email: string) {
  const [anonymousId] = useState(anonymousVoterId)
  const voterId = email.trim() || anonymousId
  // Digests arrive late, so each is kept with its id; after a change of email the old one no
  // longer matches.
  const [known, setKnown] = useState({ voterId: '', digest: '' })
  useEffect(() => {
    void digestOf(voterId).then((digest) => setKnown({ voterId, digest }))
  }, [voterId])
  const hasVotedFor = ({ upvoted_by = [] }: QaQuestion) =>
    upvoted_by.includes(voterId) || (known.voterId === voterId && upvoted_by.includes(known.digest))
  return { voterId, hasVotedFor }
}
