/*
 * Shows a host's reusable meeting link and lets them copy it or enter the room. On display it only
 * looks for an existing room; the first press on either button creates one if needed. The id found
 * or created is kept in the query cache, and both the guest link and the host's own path are built
 * from it. Failures are thrown as translated errors inside the two actions.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Check, Copy, DoorOpen } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useAction } from '@/components/actions/useAction'
import { useCopied } from '@/components/clipboard/useCopied'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card, CardDescription, CardTitle } from '@/components/ui/Card'
import { Input } from '@/components/ui/Input'
import { findOrCreateQuickRoom, QUICK_MEETING_NAME } from '@/dashboard/rooms/quickRoom'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { getUserId, type User } from '@/lib/session/user'

/**
 * Host and guest paths differ only in the `guest` flag, so both lead to the same room.
 */
const pathOf = (roomId: string, guest = false) =>
  buildStudioUrl({ roomId, guest, type: 'meeting', eventName: QUICK_MEETING_NAME })
/**
 * Without an id no address is built, which leaves the field showing its placeholder.
 */
const guestLinkOf = (roomId: string) => roomId && toPublicAppUrl(pathOf(roomId, true))

function usePersonalRoom(ownerUserId: string) {
  const t = useRoomTranslation()
  const cache = useQueryClient()
  const navigate = useNavigate()
  const { outcome, copy } = useCopied()
  // The lookup can come back with nothing, so an empty object stands in for the room when its id
  // is read.
  const findId = async (createIfMissing: boolean) =>
    getUnifiedRoomId((await findOrCreateQuickRoom({ ownerUserId, createIfMissing })) ?? {})
  // Begins like the key of the studio rooms, so that it loads again whenever they change.
  const queryKey = ['eventFolders', 'personal', ownerUserId]
  // The default covers loading, a failed lookup and a query that is switched off for want of a
  // user id.
  const { data: roomId = '' } = useQuery({
    queryKey,
    // Passes false because merely showing the card must not create a room.
    queryFn: () => findId(false),
    enabled: ownerUserId !== '',
  })

  // Tries the known id first, then insists on a signed-in user, and only then creates. The caller
  // supplies the message for a missing id, since copying and entering word it differently.
  async function needId(unavailable: string): Promise<string> {
    if (roomId) return roomId
    if (!ownerUserId) throw new Error(t('Sign in to use your personal meeting room.'))
    const id = await findId(true)
    if (!id) throw new Error(unavailable)
    // Fills the link field at once, and lets the next press return early with the known id.
    cache.setQueryData(queryKey, id)
    // `exact` limits this to the list of rooms. Without it the shorter key would also match the
    // personal query and reload the id just written. Nothing waits for the reload.
    void cache.invalidateQueries({ queryKey: ['eventFolders'], exact: true })
    return id
  }
  const copying = useAction(
    async () => {
      // On a first press this creates the room and copies its link in one go.
      const link = guestLinkOf(await needId(t('Your meeting room link is not available right now.')))
      // A copy that did not succeed has to throw, or the action would end as if it had worked.
      if (!(await copy(link))) throw new Error(t('Could not copy your meeting link.'))
    },
    { done: t('Reusable meeting link copied'), failed: t('Could not copy your meeting link.') },
  )
  const opening = useAction(
    async () => navigate(pathOf(await needId(t('Your meeting room is not available right now.')))),
    { failed: t('Could not open your meeting room.') },
  )
  return { link: guestLinkOf(roomId), isCopied: outcome === 'copied', copying, opening }
}

/** The host's one permanent meeting link. Its room is made when the link is first asked for. */
export function PersonalMeetingRoomCard({ currentUser }: { currentUser: User | null }) {
  const t = useRoomTranslation()
  const { link, isCopied, copying, opening } = usePersonalRoom(getUserId(currentUser))
  const idleLabel = link ? t('Copy link') : t('Generate link')
  // The button shows "Copied" before anything else, then the busy text, then the idle label.
  const copyLabel = copying.isBusy ? t('Working…') : idleLabel
  return (
    <Card className="flex flex-col gap-3 p-4">
      <div className="flex items-center gap-2">
        <DoorOpen aria-hidden className="size-4 shrink-0 text-primary" />
        <CardTitle className="flex-1">{t('Your personal meeting room')}</CardTitle>
        <Badge variant="success">{t('Reusable')}</Badge>
      </div>
      <CardDescription>
        {t(
          'One permanent link you can share with contacts. They drop into the same room every time, so there is nothing new to set up for ongoing conversations.',
        )}
      </CardDescription>
      <Input
        readOnly
        value={link}
        className="text-ellipsis placeholder:text-xs placeholder:tracking-tight"
        aria-label={t('Reusable meeting room link')}
        placeholder={t('Press Generate link to create your reusable room link')}
        onFocus={({ target }) => target.select()}
      />
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" disabled={copying.isBusy} onClick={() => void copying.run()}>
          {isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
          {isCopied ? t('Copied') : copyLabel}
        </Button>
        <Button variant="outline" disabled={opening.isBusy} onClick={() => void opening.run()}>
          {opening.isBusy ? t('Opening…') : t('Enter room')}
        </Button>
      </div>
    </Card>
  )
}
