/*
 * Draws one room as a card and answers its buttons. A single hook turns the room into names, flags
 * and handlers, and that one object is spread into the cover, link line, figures, defaults and
 * menu, so these agree on what may be done. Launching and copying are handled here, while dialogs
 * are only requested: the card passes the wanted dialog and its room to the parent through onOpen.
 * The state of the room's switch also feeds the status badge, the footer text and the launch
 * check.
 */
import { Check, Copy, Ellipsis, LayoutTemplate, Lock, Play, Settings2 } from 'lucide-react'
import { lazy, memo, Suspense, useState, type CSSProperties } from 'react'
import { useNavigate } from 'react-router'
import { firstText } from '@protocol/fields'
import { useCopied } from '@/components/clipboard/useCopied'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { Switch } from '@/components/ui/Switch'
import { text } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ROOM_TYPE_LABELS, roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { toast } from '@/lib/toasts/toast'
import {
  buildRoomLaunchPath,
  findRoomBrandKit,
  findRoomTemplate,
  formatCount,
  getRoomName,
  getRoomSlug,
  isFolderBackedRoom,
  isRoomProtected,
  type Room,
} from '../room'
import { useRoomSwitch, type RoomOperations } from '../roomsScreen'
import {
  getRoomActivityLabel,
  getRoomFigures,
  getRoomGuestLink,
  getRoomStatusBadge,
  ROOM_TYPE_COVERS,
} from './describeRoom'
import './roomCard.css'

/**
 * The import starts when the button is first rendered, which happens just for visit rooms outside
 * read-only mode. A list without such rooms doesn't fetch the module from here. The Suspense
 * around it has no fallback, so its place stays empty while it loads.
 */
const HandoffHistoryButton = lazy(() => import('@/clinic/history/HandoffHistoryButton'))

/** The dialogs that a card can ask for. */
export type RoomDialog = 'editor' | 'brandkit' | 'template' | 'delete'

interface RoomCardProps {
  room: Room
  templates: readonly Room[]
  brandKits: readonly Room[]
  /**
   * When this is undefined the room can't be edited: canEdit becomes false, the menu drops its
   * three edit items, and the default chips and the settings button are disabled.
   */
  onUpdateRoom: RoomOperations['onUpdateRoom']
  /**
   * Reaches the menu unchanged through the rest of the props. It doesn't depend on canEdit or on
   * the room being folder-backed, so a folder-backed room can offer Delete without offering Edit.
   */
  canDelete: boolean
  /**
   * Must keep its identity between renders. RoomCard is memoized, and a new function here makes
   * each card render again.
   */
  onOpen: (dialog: RoomDialog, room: Room) => void
}

/**
 * Takes onUpdateRoom and onOpen out of the props, so that the parts of the card see canEdit and
 * opens instead. What remains in rest (templates, brandKits, canDelete) is passed on as it came.
 * It calls hooks, so it has to run unconditionally, once for each render of a card.
 */
function useRoomCard({ room, onUpdateRoom, onOpen, ...rest }: RoomCardProps) {
  const t = useRoomTranslation()
  const navigate = useNavigate()
  const { outcome, copy } = useCopied()
  // Launch, the badge and the footer all read checked from this object and not from the room, so
  // they match the switch as it is drawn.
  const activeSwitch = useRoomSwitch(room, onUpdateRoom)
  return {
    ...rest,
    t,
    room,
    activeSwitch,
    roomName: getRoomName(room, t('Untitled Room')),
    type: roomTypeOfRecord(room),
    isFolder: isFolderBackedRoom(room),
    isReadOnly: useIsReadOnly(),
    canEdit: onUpdateRoom !== undefined,
    copyOutcome: outcome,
    // Returns a handler, so opens('delete') can be called while rendering. Nothing opens until the
    // returned function runs, and that function ignores the event it is given.
    opens: (dialog: RoomDialog) => () => onOpen(dialog, room),
    copyLink: async () => {
      // The hint for visit rooms must wait for the result: it begins with "Copied", which would be
      // untrue after a failure. A failed copy shows no toast here, because LinkLine reports it
      // through copyOutcome.
      const isCopied = await copy(getRoomGuestLink(room))
      if (isCopied && room.kind === 'visit')
        toast.info(
          t(
            'Copied for your clinic team. To bring in a patient, start the visit and send the link from Invite.',
          ),
        )
    },
    // The turned-off check comes first, so a room that is both off and in a handoff gives the
    // message about the switch. The card's own Launch button is disabled during a handoff but the
    // menu item is not, so the second check is what answers there. Read-only mode isn't tested
    // here; the button and the menu trigger are disabled for it instead.
    launch: () => {
      if (!activeSwitch.checked) toast.error(t('This room is turned off. Switch it on to launch.'))
      else if (room.warmHandoffInUse === true)
        toast.error(
          t('This room is in use while a specialist finishes a handoff. Use one of your other rooms.'),
        )
      else void navigate(buildRoomLaunchPath({ room, roomType: roomTypeOfRecord(room) }))
    },
  }
}

/**
 * Derived from the hook, so a value added to its result is available to each part at once, and a
 * removed one fails the type check wherever it is still used.
 */
type Card = ReturnType<typeof useRoomCard>

/**
 * Launch and Copy Link are there for any room. The edit items need canEdit and a room that isn't
 * folder-backed, while Delete needs canDelete alone. A folder-backed room with both rights
 * therefore lists Launch Room, Copy Link and Delete. In read-only mode the disabled trigger keeps
 * the whole menu shut.
 */
function Menu({ t, roomName, isReadOnly, isFolder, canEdit, canDelete, launch, copyLink, opens }: Card) {
  // Held here so that the content is rendered only while the menu is open. A long list of cards
  // then doesn't build the items of all its closed menus.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <DropdownMenu modal={false} open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenuTrigger asChild disabled={isReadOnly}>
        <Button variant="ghost" size="icon" aria-label={`${t('Open room actions for')} ${roomName}`}>
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      {isOpen && (
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={launch}>{t('Launch Room')}</DropdownMenuItem>
          <DropdownMenuItem onSelect={copyLink}>{t('Copy Link')}</DropdownMenuItem>
          {canEdit && !isFolder && (
            <>
              <DropdownMenuItem onSelect={opens('editor')}>{t('Edit')}</DropdownMenuItem>
              <DropdownMenuItem onSelect={opens('brandkit')}>{t('Change Brand Kit')}</DropdownMenuItem>
              <DropdownMenuItem onSelect={opens('template')}>{t('Change Preset')}</DropdownMenuItem>
            </>
          )}
          {canDelete && (
            <DropdownMenuItem variant="destructive" onSelect={opens('delete')}>
              {t('Delete')}
            </DropdownMenuItem>
          )}
        </DropdownMenuContent>
      )}
    </DropdownMenu>
  )
}

function Cover(card: Card) {
  const { t, room, type } = card
  // Only the icon of the pair is used here. The color is set as --cover on the article by
  // RoomCard.
  const [Icon] = ROOM_TYPE_COVERS[type]
  const makerName = firstText(room, 'makerName')
  // Passes the switch's state explicitly. Without it getRoomStatusBadge would fall back to
  // isRoomActive(room), and the badge could differ from the switch.
  const { label, isLive } = getRoomStatusBadge(room, card.activeSwitch.checked)
  return (
    <div className="room-cover">
      <span className="room-cover-icon">
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="min-w-0 flex-1 text-xs font-medium">
        <p className="truncate">
          {type === 'sales_room'
            ? t(ROOM_TYPE_LABELS[type])
            : t('{type} room', { type: t(ROOM_TYPE_LABELS[type]) })}
        </p>
        {makerName && (
          <p className="truncate text-muted-foreground">{t('Made by {name}', { name: makerName })}</p>
        )}
        {isRoomProtected(room) && (
          <p className="flex items-center gap-1 text-muted-foreground">
            <Lock aria-hidden className="size-3" />
            {t('Protected')}
          </p>
        )}
      </div>
      <Badge variant={isLive ? 'success' : 'outline'}>
        {isLive && <span className="size-1.5 rounded-full bg-success motion-safe:animate-breathe" />}
        {t(label)}
      </Badge>
      <Menu {...card} />
    </div>
  )
}

/**
 * An ordinary room shows its short path, a slash and the slug, while a folder-backed room shows
 * its full link, which isn't built from the slug. The result of copying goes into an output
 * element, which screen readers announce when its text changes.
 */
function LinkLine({ t, room, roomName, isFolder, isReadOnly, copyOutcome, copyLink }: Card) {
  // Built by the same function that copyLink uses, so the tooltip shows exactly what gets copied,
  // even where the visible text is shorter.
  const link = getRoomGuestLink(room)
  return (
    <div className="flex items-center gap-1 text-xs text-muted-foreground">
      <span title={link} className="truncate font-mono">
        {isFolder ? link : `/${getRoomSlug(room)}`}
      </span>
      <Button
        variant="ghost"
        size="icon"
        className="size-7 pointer-coarse:-my-2"
        disabled={isReadOnly}
        title={t('Copy room link')}
        aria-label={t('Copy link for {roomName}', { roomName })}
        onClick={copyLink}
      >
        {copyOutcome === 'copied' ? (
          <Check aria-hidden className="size-3.5 text-success" />
        ) : (
          <Copy aria-hidden className="size-3.5" />
        )}
      </Button>
      <output className="shrink-0">
        {copyOutcome && (copyOutcome === 'copied' ? t('Copied') : t('Could not copy'))}
      </output>
    </div>
  )
}

function Defaults({ t, room, brandKits, templates, canEdit, opens }: Card) {
  // The empty record stands in when no kit is found, so the name and color can be read without a
  // check and the chip falls back to "Default brand".
  const kit = findRoomBrandKit(room, brandKits) ?? {}
  const [kitName, presetName] = [
    firstText(kit, 'name'),
    firstText(findRoomTemplate(room, templates) ?? {}, 'name'),
  ]
  // The const assertion keeps 'outline' and 'sm' as literal types; as plain strings they wouldn't
  // fit a union of variants. Without the right to edit, the chips are disabled but still shown, so
  // the current kit and preset stay readable.
  const chip = {
    variant: 'outline',
    size: 'sm',
    disabled: !canEdit,
    className: 'h-7 min-w-0 shrink rounded-full font-normal',
  } as const
  // The class gives the dot its purple. A kit's primary color overrides it inline, and an empty
  // value leaves the purple in place.
  return (
    <div className="flex gap-2">
      <Button {...chip} title={kitName || t('Choose a default brand kit')} onClick={opens('brandkit')}>
        <span
          className="size-2 shrink-0 rounded-full bg-brand-purple"
          style={{ backgroundColor: firstText(kit.colors, 'primary') }}
        />
        <span className="truncate">{kitName || t('Default brand')}</span>
      </Button>
      <Button {...chip} title={presetName || t('Choose a default preset')} onClick={opens('template')}>
        <LayoutTemplate aria-hidden className="size-3.5" />
        <span className="truncate">{presetName || t('No preset')}</span>
      </Button>
    </div>
  )
}

function Figures({ t, room }: Card) {
  // People who are present take precedence over the total: with inRoom 3 and attendees 40 the
  // second cell reads "In the room now" with 3, and with inRoom 0 it reads "Attendees" with 40. In
  // the same way, any waiting guests replace the activity line below.
  const { sessions, attendees, inRoom, waiting } = getRoomFigures(room)
  return (
    <div className="mt-auto">
      <dl className="grid grid-cols-2 text-sm tabular-nums [&_dt]:text-xs [&_dt]:text-muted-foreground">
        <div>
          <dt>{t('Sessions')}</dt>
          <dd>{formatCount(t, sessions, text('1 session'), text('{count} sessions'))}</dd>
        </div>
        <div>
          <dt>{t(inRoom > 0 ? 'In the room now' : 'Attendees')}</dt>
          <dd>
            {inRoom > 0
              ? formatCount(t, inRoom, text('1 person'), text('{count} people'))
              : formatCount(t, attendees, text('1 attendee'), text('{count} attendees'))}
          </dd>
        </div>
      </dl>
      <p className={cn('mt-2 text-xs', waiting > 0 ? 'text-warning' : 'text-muted-foreground')}>
        {waiting > 0
          ? formatCount(
              t,
              waiting,
              text('1 guest waiting in the lobby'),
              text('{count} guests waiting in the lobby'),
            )
          : getRoomActivityLabel(room, t)}
      </p>
    </div>
  )
}

/** One of the host's own rooms, with all that can be done with it. */
export const RoomCard = memo(function RoomCard(props: RoomCardProps) {
  const card = useRoomCard(props)
  const { t, room, roomName, type, isFolder, activeSwitch } = card
  // Disables Launch during a handoff. The explanation is a title on the span around the button,
  // since a disabled button may not show a tooltip of its own.
  const isInUse = room.warmHandoffInUse === true
  // A folder-backed room gets no defaults, no switch and no settings button, but the footer still
  // says whether it is active.
  return (
    <article
      aria-label={roomName}
      className="room-card"
      style={{ '--cover': ROOM_TYPE_COVERS[type][1] } as CSSProperties}
    >
      <Cover {...card} />
      <div className="flex flex-1 flex-col gap-3 p-4">
        <div>
          <h3 className="truncate text-base font-semibold" title={roomName}>
            {roomName}
          </h3>
          <LinkLine {...card} />
          <p className="line-clamp-2 text-sm text-muted-foreground wrap-anywhere">
            {firstText(room, 'description') ||
              t('A dedicated {type} space for live sessions.', {
                type: t(ROOM_TYPE_LABELS[type]).toLowerCase(),
              })}
          </p>
        </div>
        <Figures {...card} />
        {!isFolder && <Defaults {...card} />}
        {room.kind === 'visit' && !card.isReadOnly && (
          <Suspense>
            <HandoffHistoryButton roomId={firstText(room, 'id')} roomName={roomName} />
          </Suspense>
        )}
      </div>
      <div className="flex items-center gap-2 border-t px-4 py-3">
        {!isFolder && <Switch {...activeSwitch} />}
        <span className="flex-1 truncate text-xs text-muted-foreground">
          {activeSwitch.checked ? t('Room active') : t('Room turned off')}
        </span>
        {!isFolder && (
          <Button
            variant="ghost"
            size="icon"
            disabled={!card.canEdit}
            title={t('Room settings')}
            aria-label={t('Edit {roomName}', { roomName })}
            onClick={card.opens('editor')}
          >
            <Settings2 aria-hidden />
          </Button>
        )}
        <span
          title={isInUse ? t('In use while a specialist finishes a handoff. Use another room.') : undefined}
        >
          <Button variant="outline" disabled={card.isReadOnly || isInUse} onClick={card.launch}>
            <Play aria-hidden />
            {t('Launch')}
          </Button>
        </span>
      </div>
    </article>
  )
})
