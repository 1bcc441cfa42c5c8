/*
 * Offers the other people of the room in a popover, and opens a private conversation with the one
 * picked. The roster is built from the room's snapshot and the media participants, without the
 * viewer, and then narrowed by the typed name. A pick closes the popover and passes the
 * participant's id and name to the composer. A ref remembers that pick so that the closing popover
 * doesn't pull the focus back to its button.
 */
import { SquarePen } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { Input } from '@/components/ui/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { CommentAvatar } from '@/stage/overlays/CommentAvatar'
import { buildChatRoster, rankOfRole, type ChatRosterEntry } from '../../directory/chatRoster'
import { filterByName } from '../mentions/mentions'
import { CardAction } from '../messages/CardAction'
import { useChat } from './useChat'

/** By rank; attendees and viewers need no label. */
const ROLE_LABELS = [text('Host'), text('Co-host'), text('Presenter')]

function Roster({ onPick }: { onPick: (person: ChatRosterEntry) => void }) {
  const t = useTranslation()
  const { room, media, viewer } = useChat()
  const snapshot = useLive(room, (state) => state.snapshot)
  const [typed, setTyped] = useState('')
  // Only the snapshot is subscribed to. The media participants and the viewer's ids are read at
  // the moment of building, so a change in them alone doesn't rebuild the list; the next snapshot
  // picks it up.
  const others = useMemo(() => {
    const { id, uid } = viewer.get()
    const roster = buildChatRoster({
      tiles: media.get().participants,
      snapshot,
      localParticipantId: id,
      localAgoraUid: uid,
    })
    return roster.filter(({ isLocal }) => !isLocal)
  }, [snapshot, media, viewer])
  // Spaces around the typed name don't count. Filtering runs on each render, while the roster
  // itself is reused between keystrokes.
  const found = filterByName(others, typed.trim())
  // An empty room is told apart from a search without a match: here the search field is left out
  // too, as there is nobody to look for.
  if (others.length === 0)
    return <p className="p-3 text-sm text-muted-foreground">{t('Nobody else is here yet.')}</p>
  return (
    <>
      <Input
        type="search"
        aria-label={t('Search people')}
        placeholder={t('Search people')}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={(event) => {
          // Enter takes the first match, so a name can be typed and picked without leaving the
          // field. Without a match the key keeps its usual effect.
          if (event.key !== 'Enter' || !found[0]) return
          event.preventDefault()
          onPick(found[0])
        }}
      />
      <div className="mt-1 max-h-64 overflow-y-auto">
        {found.map((person) => (
          <button
            key={person.participantId}
            type="button"
            aria-label={t('Message {name} privately', { name: person.name })}
            className="flex h-10 w-full items-center gap-2 rounded-lg px-2 text-sm outline-none hover:bg-accent focus-visible:bg-accent pointer-coarse:h-11"
            onClick={() => onPick(person)}
          >
            <CommentAvatar
              msg={{ user: person.name, avatar: snapshot?.participants[person.agoraUid]?.avatar }}
              className="size-6"
              textClassName="text-[10px]"
            />
            <span className="mr-auto truncate">{person.name}</span>
            <span className="shrink-0 text-xs text-muted-foreground">
              {t(ROLE_LABELS[rankOfRole(person.role)] ?? '')}
            </span>
          </button>
        ))}
        {found.length === 0 && (
          <p className="p-3 text-sm text-muted-foreground">{t('Nobody here has that name.')}</p>
        )}
      </div>
    </>
  )
}

/** The people of the room, to write to one of them. */
export function NewConversation() {
  const t = useTranslation()
  const { composer } = useChat()
  const [isOpen, setIsOpen] = useState(false)
  // A ref rather than state: the value is read only when the popover hands back the focus, and
  // changing it needs no redraw. The trigger clears it on each press, so closing without a pick
  // returns the focus as usual.
  const hasPicked = useRef(false)
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <CardAction
          icon={SquarePen}
          label={t('New private message')}
          className="size-8"
          onClick={() => (hasPicked.current = false)}
        />
      </PopoverTrigger>
      <PopoverContent
        align="end"
        className="p-1.5"
        onCloseAutoFocus={(event) => hasPicked.current && event.preventDefault()}
      >
        <Roster
          onPick={({ participantId, name }) => {
            // Set before the popover closes, because its closing handler reads this to decide
            // whether the focus may go back to the trigger.
            hasPicked.current = true
            setIsOpen(false)
            composer.openPrivate({ id: participantId, name })
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
