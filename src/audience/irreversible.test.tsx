/*
 * Checks that actions with lasting effect ask first and reach the outside world only after a yes.
 * Each entry handed to walkQuestions renders or triggers one action, names the buttons that lead
 * to its question and the labels of both answers, and lists what must have been sent. The commands
 * are replaced by fakes that write a line through `note`, so `sends` can be compared as plain
 * text. Entries about a guest share the room built by roomWithGuest, in which Ann is the only
 * participant.
 */
import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@/components/ui/DropdownMenu'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { setShadowBan } from './chat/messages/changeMessage'
import { DeleteChatMessageButton } from './chat/messages/DeleteChatMessageButton'
import { offeredActions } from './people/actions/offeredActions'
import { OxaPresenceRow } from './people/panel/OxaPresenceRow'
import { ParticipantMenu } from './people/panel/ParticipantMenu'
import { People } from './people/People'
import { HostQuickActions } from './people/quick-actions/HostQuickActions'
import { WaitingGuestList } from './people/waiting/WaitingGuestList'

/**
 * Takes down one line for each command that got through.
 */
type Note = (line: string) => void

/**
 * Makes a fake command that writes its name and its first argument. noting(note, 'remove') called
 * with 'ann' writes "remove ann".
 */
const noting = (note: Note, what: string) => async (id?: unknown) => {
  // Filtering drops a missing id, so a command called without an argument leaves just its name, as
  // in "dismiss".
  note([what, id].filter(Boolean).join(' '))
  // Answers as a command that succeeded, for callers that look at the result.
  return { ok: true }
}

const roomWithGuest = (note: Note) => {
  // The participant's id and the agoraUid differ on purpose in value: the expected "remove ann"
  // holds only if the command is given participantId and not 1000001.
  const participants = { 1000001: { participantId: 'ann', agoraUid: '1000001', name: 'Ann' } }
  // The room starts from the disconnected state and overrides just the snapshot and the four
  // commands under test; the casts to never let the short fakes stand in for the full types.
  const people = new People({
    room: createLiveRecord({
      ...DISCONNECTED.get(),
      snapshot: { ...EMPTY_SNAPSHOT, participants } as never,
      emitKickParticipant: noting(note, 'remove') as never,
      emitBanParticipant: noting(note, 'ban') as never,
      emitHostTransfer: noting(note, 'host') as never,
      emitReportParticipant: noting(note, 'report') as never,
    }),
    media: createLive({ ...DEFAULT_SESSION, joined: true }),
    role: createLive({ role: 'owner' as const }),
  })
  // Ann is the only participant, so the first row is taken to be hers.
  return { people, row: people.rows.get()[0]! }
}

/** An entry of the menu of a guest. */
const onGuest = (title: string) => (note: Note) => {
  const { people, row } = roomWithGuest(note)
  const { roles, moderation } = offeredActions(row, 'owner')
  // Searches both groups by the visible title. The "!" is dropped at run time, so a renamed title
  // gives undefined here and must be changed in the entries below as well.
  const entry = [...roles, ...moderation].find((one) => one.title === title)!
  // Calls choose directly, without rendering a menu, so these entries need no steps before the
  // question.
  return asking(() => people.choose(row, entry))
}

/**
 * Each callback writes a different line, so a button wired to the wrong one would show up in
 * `sends`.
 */
const quickActions = (note: Note) => (
  <HostQuickActions
    onMuteAll={() => note('mute all')}
    onDisableAllCameras={() => note('cameras off')}
    onEnableAllCameras={() => note('cameras on')}
  />
)

// The keys name the cases. `steps` is left out where `shows` brings up the question by itself, and
// the labels must match the interface word for word.
walkQuestions({
  'remove a guest': {
    shows: onGuest('Remove from meeting'),
    no: 'Cancel',
    yes: 'Remove',
    sends: ['remove ann'],
  },
  'ban a guest': { shows: onGuest('Ban'), no: 'Cancel', yes: 'Ban', sends: ['ban ann'] },
  'make a guest the host': {
    shows: onGuest('Make host'),
    no: 'Cancel',
    yes: 'Make host',
    sends: ['host ann'],
  },
  'report a guest': {
    // ParticipantMenu is rendered inside a real dropdown, so "More" has to be pressed before
    // "Report" can be found. The spread passes both people and row.
    shows: (note) => (
      <DropdownMenu>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent>
          <ParticipantMenu {...roomWithGuest(note)} handlers={{}} />
        </DropdownMenuContent>
      </DropdownMenu>
    ),
    steps: ['More', 'Report'],
    no: 'Cancel',
    yes: 'Send report',
    sends: ['report ann'],
  },
  'mute everyone': {
    shows: quickActions,
    steps: ['Mute participants', 'Mute everyone, including speakers…'],
    no: 'Cancel',
    yes: 'Mute All',
    sends: ['mute all'],
  },
  'turn off all cameras': {
    shows: quickActions,
    steps: ['Turn off all cameras'],
    no: 'Cancel',
    yes: 'Disable All',
    sends: ['cameras off'],
  },
  'turn away all who wait': {
    // The fake holds only a few members of the guest store, hence the cast. Two guests wait but
    // one line "all deny" is expected: a single decision for the whole list, not one for each
    // guest.
    shows: (note) => (
      <WaitingGuestList
        autoAdmitRegistered={false}
        view={createLiveRecord<ReturnType<People['view']['get']>>({
          searchTerm: '',
          filters: [],
          expandedSections: [],
          listExpanded: false,
        })}
        guests={
          {
            waitingRoom: {
              store: createLive({
                chatsByParticipant: {},
                waitingParticipants: [
                  { odId: 'a', name: 'Ann' },
                  { odId: 'b', name: 'Bo' },
                ],
              }),
            },
            state: createLive({ guests: {}, bulk: null, openThreadId: null }),
            decideAll: noting(note, 'all'),
          } as never
        }
      />
    ),
    steps: ['Deny all'],
    no: 'Cancel',
    yes: 'Deny all',
    sends: ['all deny'],
  },
  'remove Oxa': {
    // All three commands are noted, so that pausing or resuming in place of dismissing would be
    // noticed.
    shows: (note) => (
      <OxaPresenceRow
        orb={null}
        status="Listening"
        isPaused={false}
        commands={{
          pause: noting(note, 'pause'),
          resume: noting(note, 'resume'),
          dismiss: noting(note, 'dismiss'),
        }}
      />
    ),
    steps: ['Remove Oxa'],
    no: 'Keep Oxa',
    yes: 'Remove Oxa',
    sends: ['dismiss'],
  },
  'delete a chat message': {
    // The expected "delete m1" shows that the handler must be given the message's id, not its
    // text.
    shows: (note) => (
      <DeleteChatMessageButton message={{ id: 'm1', message: 'Hello' }} onDelete={noting(note, 'delete')} />
    ),
    steps: ['Delete message'],
    no: 'Keep message',
    yes: 'Delete message',
    sends: ['delete m1'],
  },
  'hide what somebody writes': {
    // No component is rendered; the question comes from setShadowBan itself, which gets a chat
    // made of just the room command and an empty candidate list.
    shows: (note) => {
      const chat = {
        room: createLive({ emitShadowBanParticipant: noting(note, 'hide') }),
        // Ann only watches.
        people: createLive({ candidates: [] }),
      }
      // The last argument asks for the ban to be set. The id is expected at the command unchanged,
      // prefix included, as "hide wv:ann".
      return asking(() => setShadowBan(chat as never, { userId: 'wv:ann', user: 'Ann' } as never, true))
    },
    no: 'Cancel',
    yes: 'Shadow ban',
    sends: ['hide wv:ann'],
  },
})
