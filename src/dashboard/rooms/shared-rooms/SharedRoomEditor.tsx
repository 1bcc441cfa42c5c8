/*
 * Fetches the edit plan of a shared room and opens the room editor with the templates and brand
 * kits found in it. Until there is a plan, a small dialog stands in its place and shows either the
 * loading text or the failure. Saving goes back through the operations that the caller passed in.
 */
import { useQuery } from '@tanstack/react-query'
import { Suspense } from 'react'
import { type AnyRecord, isRecord, listOf } from '@protocol/fields'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { statusOf } from '@/lib/api/ApiError'
import { text } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { ListTrouble } from '../ListTrouble'
import type { Room } from '../room'
import { RoomEditor, roomRecordId, type RoomOperations } from '../roomsScreen'

interface SharedRoomEditorProps {
  room: Room
  existingSlugs: readonly string[]
  operations: RoomOperations
  onClose: () => void
}

/** The editor of a shared room, with the presets and brand kits of the workspace that owns it. */
export function SharedRoomEditor({ room, operations, ...editor }: SharedRoomEditorProps) {
  const t = useRoomTranslation()
  const roomId = roomRecordId(room)
  // With an infinite staleTime, returning to the window does not refetch the plan under an open
  // editor. With gcTime 0 the plan is dropped on closing, so the next opening asks again.
  const {
    data: plan,
    error,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['room-edit-plan', roomId],
    // A missing operation gives an empty object rather than undefined, which the query would treat
    // as an error. The object is truthy, so the editor still opens, just without presets.
    queryFn: async () => (await operations.onGetRoomEditPlan?.(roomId)) ?? {},
    staleTime: Infinity,
    gcTime: 0,
    retry: false,
  })
  // The right to change the room may have gone while the editor was open.
  async function save(payload: AnyRecord, stored: Room | null) {
    // When creating is not allowed, a room without a stored copy falls through to the update,
    // which needs both the operation and an id.
    if (!stored && operations.onCreateRoom) return operations.onCreateRoom(payload)
    if (!operations.onUpdateRoom || !roomId)
      throw new Error(text('This room cannot be updated. Refresh and try again.'))
    return operations.onUpdateRoom(roomId, payload)
  }
  if (plan)
    return (
      <Suspense>
        <RoomEditor
          {...editor}
          room={room}
          templates={listOf(plan.templates).filter(isRecord)}
          brandKits={listOf(plan.brandKits).filter(isRecord)}
          onCheckPermalink={operations.onCheckRoomPermalink}
          onSave={save}
        />
      </Suspense>
    )
  // Asking again would not help with these statuses, so the retry button is left out.
  const isFinal = [401, 403, 404].includes(statusOf(error))
  return (
    <Dialog open onOpenChange={editor.onClose}>
      <DialogContent>
        <DialogTitle>{t('Room settings')}</DialogTitle>
        {isFetching ? (
          <DialogDescription>
            <output>{t('Loading room settings…')}</output>
          </DialogDescription>
        ) : (
          <ListTrouble
            message={t('Could not load room settings.')}
            onRetry={isFinal ? undefined : () => void refetch()}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}
