/*
 * Builds the menu of one person from the local role, the person's row and the handlers of the
 * page. `offeredActions` sorts what may be done into live, role and moderation offers, which
 * `OfferedItems` draws and hands to `people.choose`. The other entries belong to the own row, to
 * other people or to managers, and most of them start an action with `people.run`. Playback volume
 * goes straight to the media source, and the own microphone and camera go to the page's handlers.
 * The row is held from the moment the menu mounts, so entries don't shift under the pointer.
 */
import {
  Flag,
  LayoutGrid,
  MessageSquare,
  Mic,
  MicOff,
  Pencil,
  Tag,
  Video,
  VideoOff,
  Volume2,
  type LucideIcon,
} from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { isManagerRole } from '@protocol/roles'
import {
  DropdownMenuCheckboxItem,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/components/ui/DropdownMenu'
import { askText } from '@/lib/dialogs/textQuestion'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { offeredActions, type OfferedAction } from '../actions/offeredActions'
import { breakoutAction, categoryAction, renameAction, reportAction } from '../actions/participantActions'
import type { People } from '../People'
import { CategoryIcon } from '../roles/CategoryIcon'
import type { PeopleListRow } from '../roster/PeopleListRow'

/**
 * Percentages, passed on unchanged as the playback volume. The entry equal to `row.volume` gets
 * the check mark, so a volume that isn't in this list leaves every entry unchecked. At 0 the
 * person's row shows the "Silenced for you" mark.
 */
const VOLUMES = [0, 25, 50, 75, 100, 150, 200]

/** What the page around the panel does for a row. Keep the record the same between renders. */
export interface RowHandlers {
  /** Absent while this person may not write. */
  onStartDm?: (person: { id: string; name: string }) => void
  /** Both absent while the own controls are locked. */
  onSwitchSelfMic?: (isOn: boolean) => void
  onSwitchSelfCamera?: (isOn: boolean) => void
}

/**
 * Shared by the row and its menu, which passes the same props on to its groups of entries with its
 * own held `row` put in place.
 */
export interface RowProps {
  row: PeopleListRow
  people: People
  handlers: RowHandlers
}

/**
 * Hides itself when its children render nothing, which is why the menu can place groups without
 * first working out whether they have entries. A wrapper element around the children would make
 * the group count as filled.
 */
const Group = ({ children }: { children: ReactNode }) => (
  <DropdownMenuGroup className="-mx-1 p-1 empty:hidden">{children}</DropdownMenuGroup>
)

/**
 * `onSelect` may return a promise, as renaming and reporting do. The result is dropped, so the
 * menu doesn't wait for the dialog or the action.
 */
function Item({ icon: Icon, title, onSelect }: { icon: LucideIcon; title: string; onSelect: () => unknown }) {
  return (
    <DropdownMenuItem className="gap-2" onSelect={() => void onSelect()}>
      <Icon aria-hidden className="text-muted-foreground" />
      {title}
    </DropdownMenuItem>
  )
}

function Submenu({ icon: Icon, title, children }: { icon: LucideIcon; title: string; children: ReactNode }) {
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger className="gap-2">
        <Icon aria-hidden className="text-muted-foreground" />
        {title}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent>{children}</DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}

/**
 * Draws offers that were already chosen for this row and role; it decides nothing about
 * permission. The title serves as the key, so titles must differ within one list.
 */
function OfferedItems({ row, people, offers }: RowProps & { offers: readonly OfferedAction[] }) {
  const t = useTranslation()
  // Looks through the running actions of all people, not just this row. A host transfer started on
  // one person therefore disables the offers in every open menu until it is gone from
  // `people.running`, because roles may be about to change.
  const hostTransferPending = useLive(people.running, (all) =>
    Object.values(all).some((one) => one.isHostTransfer),
  )
  return offers.map((offer) => {
    const isDanger = offer.question?.tone === 'danger'
    return (
      <DropdownMenuItem
        key={offer.title}
        className="gap-2"
        variant={isDanger ? 'destructive' : 'default'}
        disabled={hostTransferPending}
        onSelect={() => void people.choose(row, offer)}
      >
        <offer.icon aria-hidden className={isDanger ? undefined : 'text-muted-foreground'} />
        {t(offer.title)}
      </DropdownMenuItem>
    )
  })
}

function OwnItems({ row, people, handlers: { onSwitchSelfMic, onSwitchSelfCamera } }: RowProps) {
  const t = useTranslation()
  const rename = async () => {
    const name = await askText({
      title: text('Rename'),
      label: text('Your name'),
      initialValue: row.name,
      confirmLabel: text('Save'),
      maxLength: 60,
    })
    // A cancelled question, an empty name and the unchanged name all stop here, so no action runs
    // without a real change. Changing "Ann" to "Anna" runs one; saving "Ann" again doesn't.
    if (name && name !== row.name) await people.run(row, renameAction(row, name))
  }
  return (
    <>
      {onSwitchSelfMic && (
        <Item
          icon={row.isMuted ? Mic : MicOff}
          title={row.isMuted ? t('Unmute') : t('Mute')}
          onSelect={() => onSwitchSelfMic(row.isMuted)}
        />
      )}
      {onSwitchSelfCamera && (
        <Item
          icon={row.isCameraOn ? VideoOff : Video}
          title={row.isCameraOn ? t('Turn camera off') : t('Turn camera on')}
          onSelect={() => onSwitchSelfCamera(!row.isCameraOn)}
        />
      )}
      <Item icon={Pencil} title={t('Rename')} onSelect={rename} />
    </>
  )
}

function ContactItems({ row, people, handlers: { onStartDm } }: RowProps) {
  const t = useTranslation()
  // Changes how loud this person is for the local listener, by `agoraUid` rather than row id. It
  // bypasses `people.run`, so the row shows no progress for it.
  const setVolume = (volume: number) =>
    people.sources.media.get().setParticipantPlaybackVolume(row.agoraUid, volume)
  return (
    <>
      {onStartDm && <Item icon={MessageSquare} title={t('Send message')} onSelect={() => onStartDm(row)} />}
      {!row.isAudience && (
        <Submenu icon={Volume2} title={t('Volume for you')}>
          {VOLUMES.map((volume) => (
            <DropdownMenuCheckboxItem
              key={volume}
              checked={volume === row.volume}
              className="tabular-nums"
              onSelect={() => setVolume(volume)}
            >
              {volume}%
            </DropdownMenuCheckboxItem>
          ))}
        </Submenu>
      )}
    </>
  )
}

function SortingItems({ row, people }: RowProps) {
  const t = useTranslation()
  const categories = useLive(people.labels.categories)
  // Without an active session the list is empty, and so is it when no room in the session is
  // active. Both cases hide the submenu below. With three rooms of which one is closed, two are
  // offered.
  const rooms = useLive(people.sources.room, ({ breakoutSession: session }) =>
    session?.status === 'active' ? session.rooms.filter(({ isActive }) => isActive) : [],
  )
  // Null takes the category away; the "No category" entry passes it and is checked when the row's
  // category is null.
  const assign = (category: string | null) => void people.run(row, categoryAction(row, category))
  return (
    <>
      <Submenu icon={Tag} title={t('Category')}>
        <DropdownMenuCheckboxItem checked={row.category === null} onSelect={() => assign(null)}>
          {t('No category')}
        </DropdownMenuCheckboxItem>
        {categories.map((category) => (
          <DropdownMenuCheckboxItem
            key={category.id}
            checked={category.id === row.category}
            onSelect={() => assign(category.id)}
          >
            <CategoryIcon category={category} />
            {t(category.name)}
          </DropdownMenuCheckboxItem>
        ))}
      </Submenu>
      {rooms.length > 0 && !row.isLocal && (
        <Submenu icon={LayoutGrid} title={t('Breakout room')}>
          {rooms.map(({ roomId, roomName, participants }) => {
            // Breakout participants carry the id as `odId`, which matches the row's `agoraUid` and
            // not its `id`. The room they are in is checked and disabled, so nobody is sent to
            // where they already are.
            const isThere = participants.some(({ odId }) => odId === row.agoraUid)
            return (
              <DropdownMenuCheckboxItem
                key={roomId}
                checked={isThere}
                disabled={isThere}
                onSelect={() => void people.run(row, breakoutAction(row, roomId))}
              >
                {roomName}
              </DropdownMenuCheckboxItem>
            )
          })}
        </Submenu>
      )}
    </>
  )
}

/**
 * The entries of a person's menu: all that the local role may do to them. They stay as they were
 * when it opened. Otherwise, when a hand goes down, "Make co-host" could appear under the pointer
 * in place of "Move to stage". Only the state of other people's devices is kept up to date.
 */
export function ParticipantMenu(current: RowProps) {
  const t = useTranslation()
  // The initial value is read on the first render only, and the setter is left out on purpose of
  // holding it: later rows from the parent don't replace this one while the menu stays mounted.
  const [opened] = useState(current.row)
  const { isMuted, isCameraOn, volume } = current.row
  // For others, three device fields are taken from the current row. If the menu opened at volume
  // 100 and 50 is chosen, the check mark moves to 50, while a hand lowered in the meantime still
  // counts as raised here. The own row is held whole, so "Mute" doesn't turn into "Unmute" while
  // the menu is open.
  const row = opened.isLocal ? opened : { ...opened, isMuted, isCameraOn, volume }
  const props = { ...current, row }
  const { people } = props
  const ownRole = useLive(people.sources.role, ({ role }) => role)
  // The role is read live, unlike the row, so losing or gaining rights changes the offers even in
  // an open menu.
  const { live, roles, moderation } = offeredActions(row, ownRole)
  // Viewers of the broadcast are not in the room: they can only be removed or banned.
  if (row.isWebinarViewer) return <OfferedItems {...props} offers={moderation} />
  const report = async () => {
    const reason = await askText({
      title: text('Report this person'),
      label: text('Reason (optional)'),
      confirmLabel: text('Send report'),
      allowEmpty: true,
      maxLength: 300,
    })
    // Compared with null because the reason is optional: an empty text still sends the report,
    // whereas a plain truth test would drop it. Renaming above does use a truth test, since a name
    // can't be empty.
    if (reason !== null) await people.run(row, reportAction(row, reason))
  }
  // The selector draws a line above each filled group that has a filled group somewhere before it.
  // If the first group is empty and the other two are filled, only the last gets a line, so the
  // menu never starts with one.
  return (
    <div className="-my-1 [&>:not(:empty)~:not(:empty)]:border-t">
      <Group>
        {row.isLocal && <OwnItems {...props} />}
        <OfferedItems {...props} offers={live} />
        {!row.isLocal && <ContactItems {...props} />}
      </Group>
      <Group>
        <OfferedItems {...props} offers={roles} />
        {isManagerRole(ownRole) && <SortingItems {...props} />}
      </Group>
      <Group>
        {!row.isLocal && <Item icon={Flag} title={t('Report')} onSelect={report} />}
        <OfferedItems {...props} offers={moderation} />
      </Group>
    </div>
  )
}
