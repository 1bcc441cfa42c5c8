/*
 * Filters a place's entries by the person's role and draws them in list order, with `id` as the
 * key, so ids must differ within one list.
 */
import { PartBoundary } from '@/components/parts/PartBoundary'
import { useStudioRole } from '../state/useStudio'
import type { SlotEntry } from './Place'

/** Mounts the entries that are shown to this person. */
export function PlaceParts({ of: entries }: { of: readonly SlotEntry[] }) {
  const role = useStudioRole()
  return entries
    .filter(({ isShown }) => isShown?.(role) ?? true)
    .map(({ id, Part }) => (
      <PartBoundary key={id} id={id}>
        <Part />
      </PartBoundary>
    ))
}
