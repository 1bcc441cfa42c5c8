import type { OxaBoard, OxaBoardNote, OxaBoardSection } from '@protocol/oxa/workspace'

export interface LaidOutSection extends OxaBoardSection {
  notes: OxaBoardNote[]
}

/** The board's sections with their notes, then one with an empty id for the loose notes, where it is needed. */
export function layOutSections({ sections, notes }: OxaBoard, looseTitle: string): LaidOutSection[] {
  const named = sections.map((section) => ({
    ...section,
    notes: notes.filter(({ sectionId }) => sectionId === section.id),
  }))
  const loose = notes.filter(({ sectionId }) => !sections.some(({ id }) => id === sectionId))
  if (sections.length > 0 && loose.length === 0) return named
  return [...named, { id: '', title: sections.length > 0 ? looseTitle : '', notes: loose }]
}

/** The angle at which a note rests, in degrees: the same on every screen. */
export function oxaNoteTilt(id: string): number {
  let hash = 0
  for (const character of id) hash = (hash * 31 + character.charCodeAt(0)) % 997
  return ((hash % 5) - 2) * 0.7
}
