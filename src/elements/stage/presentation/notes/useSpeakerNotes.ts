import { useState } from 'react'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { notesStatusOf, speakerNotesOf } from '../../../records/media/presentation'
import { useSpeakerNotesChannel } from './useSpeakerNotesChannel'

const notesOpenHereKey = (id: string) => `halvo-notes-open-here:${id}`

const readNotesOpenHere = (id: string): boolean =>
  !!id && readStorageItem('localStorage', notesOpenHereKey(id)) === '1'

function writeNotesOpenHere(id: string, isOpen: boolean): void {
  if (!id) return
  if (isOpen) writeStorageItem('localStorage', notesOpenHereKey(id), '1')
  else removeStorageItem('localStorage', notesOpenHereKey(id))
}

interface NotesInputs {
  elementId: string
  page: number
  isPresenter: boolean
  /** The data of a staged deck. The room has no notes of it, so they are read from here. */
  stagedDeck?: unknown
}

/**
 * A presenter's notes and their switch. They open by themselves only where both the room and this device remember
 * them as open: another device may be the one on the projector.
 */
export function useSpeakerNotes({ elementId, page, isPresenter, stagedDeck }: NotesInputs) {
  const channel = useSpeakerNotesChannel({ enabled: !stagedDeck, isPresenter, elementId, page })
  const [wasOpenHere] = useState(() => readNotesOpenHere(elementId))
  const [choice, setChoice] = useState<boolean | null>(null)
  const isOpen = isPresenter && (choice ?? (wasOpenHere && channel.notesOpen === true))
  const toggle = () => {
    setChoice(!isOpen)
    writeNotesOpenHere(elementId, !isOpen)
    channel.setNotesOpen(!isOpen)
  }
  const { status, notes, notesStatus, retry } = channel
  if (!stagedDeck) return { isOpen, toggle, retry, status, notes, notesStatus }
  const own = speakerNotesOf(stagedDeck)[page - 1] ?? ''
  return {
    isOpen,
    toggle,
    retry,
    status: 'ready' as const,
    notes: own,
    notesStatus: notesStatusOf(stagedDeck),
  }
}

export type SpeakerNotes = ReturnType<typeof useSpeakerNotes>
