import { useState } from 'react'
import { textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'

/**
 * Lets people who can't take a question off the stage close it on their own screen: it may cover the button by which
 * they order. It shows again when a host brings it on stage anew.
 */
export function useClosedHere(element: StageElement | undefined) {
  const [closed, setClosed] = useState('')
  const showing = element ? `${element.id} ${textOf(element.data.stage_publication_id)}` : ''
  return { isClosed: showing !== '' && showing === closed, close: () => setClosed(showing) }
}
