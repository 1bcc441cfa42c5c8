/*
 * Shows either a join form or the running session, depending on whether the view has a seat. The
 * page creates one `MediaLab` and subscribes to its view; buttons and switches pass their work
 * through `lab.run`, whose result comes back as a new view. The address supplies the first values
 * of the form. Leaving the page ends the session.
 */
import { AppWindow, LogOut, Radio, Users } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { LabPanel } from '@/realtime/room/lab/LabPanel'
import { preloadMediaEngine } from '../loadMediaEngine'
import type { ConnectionState } from '../MediaClient'
import { FaultPanel } from './FaultPanel'
import { JoinForm } from './JoinForm'
import { type LabSeat, type LabView, MediaLab } from './MediaLab'
import { OwnTile } from './OwnTile'
import { PersonTile } from './PersonTile'

/**
 * Parameters that are missing or unusable fall back to defaults. `Number(null)` is 0 and
 * `Number('abc')` is NaN, both falsy, so such a uid becomes a random one from 1000000 to 1999999.
 * Any role other than `audience` means host.
 */
function readSeat(): LabSeat {
  const asked = new URLSearchParams(window.location.search)
  return {
    channel: asked.get('channel') ?? 'demo',
    uid: Number(asked.get('uid')) || 1_000_000 + Math.floor(Math.random() * 1_000_000),
    role: asked.get('role') === 'audience' ? 'audience' : 'host',
    height: Number(asked.get('height')) || 360,
  }
}

/**
 * The `Record` type demands a look for each connection state, so a new state fails the type check
 * until it has one here.
 */
const STATE_LOOKS: Record<ConnectionState, BadgeProps['variant']> = {
  CONNECTED: 'success',
  CONNECTING: 'secondary',
  RECONNECTING: 'warning',
  DISCONNECTING: 'secondary',
  DISCONNECTED: 'destructive',
}

/**
 * What the parts of a running session share. The seat is passed apart from the view because here
 * it is known not to be null.
 */
interface Part {
  lab: MediaLab
  view: LabView
  seat: LabSeat
}

function Header({ lab, view: { connection }, seat: { channel, role } }: Part) {
  // The one button offers the role that the person does not have now; icon, label and action all
  // follow from this value.
  const nextRole = role === 'host' ? 'audience' : 'host'
  return (
    <header className="flex flex-wrap items-center gap-x-3 gap-y-2 border-b bg-sidebar px-4 py-3 sm:px-6">
      <h1 className="min-w-0 truncate text-base font-semibold tracking-tight">{channel}</h1>
      <Badge variant={STATE_LOOKS[connection]} role="status">
        {connection}
      </Badge>
      <div className="flex flex-wrap gap-2 sm:ml-auto">
        <Button asChild variant="outline" size="sm" className="max-sm:hidden">
          <a href={`/__media?channel=${encodeURIComponent(channel)}`} target="_blank" rel="noreferrer">
            <AppWindow aria-hidden />
            Another window
          </a>
        </Button>
        <Button variant="outline" size="sm" onClick={() => lab.run(() => lab.setRole(nextRole))}>
          {nextRole === 'host' ? <Radio aria-hidden /> : <Users aria-hidden />}
          {nextRole === 'host' ? 'Go on stage' : 'Join the audience'}
        </Button>
        <Button variant="outline" size="sm" onClick={() => lab.run(() => lab.leave())}>
          <LogOut aria-hidden />
          Leave
        </Button>
      </div>
    </header>
  )
}

/**
 * Uids may be numbers or strings, so the tiles are keyed by their string form. The key keeps a
 * tile with its person when others come or go.
 */
function Others({ lab, view: { people } }: Part) {
  if (people.length === 0)
    return (
      <EmptyState
        icon={Users}
        title="Nobody else is on stage"
        message="Open another window and join the same channel there."
        className="rounded-xl border border-dashed"
      />
    )
  return (
    <div className="grid grid-cols-[repeat(auto-fit,minmax(min(100%,20rem),1fr))] gap-4">
      {people.map((user) => (
        <PersonTile key={String(user.uid)} lab={lab} user={user} />
      ))}
    </div>
  )
}

/**
 * Keys count from the oldest event: of three, the newest has key 3 and the oldest key 1. While the
 * list grows, a new event on top therefore leaves the keys of the older rows alone.
 */
function Events({ events }: Pick<LabView, 'events'>) {
  return (
    <LabPanel title="Events" className="max-h-96">
      <ol aria-label="Events" className="min-h-0 flex-1 overflow-y-auto p-4 font-mono text-xs leading-5">
        {events.map((event, index) => (
          <li key={events.length - index} className="wrap-anywhere">
            {event}
          </li>
        ))}
      </ol>
    </LabPanel>
  )
}

/** `/__media`: the media network before the Studio shows it. Needs the platform's test controls. */
export default function MediaLabPage() {
  // The initialiser function runs once per mount, so renders do not create further sessions.
  const [lab] = useState(() => new MediaLab())
  // Read once as well; otherwise the random uid would differ on each render.
  const [firstSeat] = useState(readSeat)
  const view = useSyncExternalStore(lab.subscribe, lab.get)
  useEffect(preloadMediaEngine, [])
  useEffect(() => {
    // Checks reach client and tracks here, for what has no button.
    Object.assign(window, { mediaLab: lab })
    // Gives back camera, microphone and connections when the page goes away. Nobody is left to
    // wait for the promise, hence `void`.
    return () => void lab.leave()
  }, [lab])
  const { seat, problem, connection } = view
  // After leaving, or after a failed join, the seat is null again and the form returns, with the
  // problem if there is one.
  if (!seat)
    return (
      <JoinForm
        seat={firstSeat}
        isJoining={connection !== 'DISCONNECTED'}
        problem={problem}
        onJoin={(next) => void lab.run(() => lab.join(next))}
      />
    )
  // Built after the check above, so its `seat` has the narrowed type that `Part` asks for.
  const part = { lab, view, seat }
  return (
    <div className="min-h-dvh">
      <Header {...part} />
      <main className="grid items-start gap-4 p-4 sm:p-6 lg:grid-cols-[20rem_minmax(0,1fr)]">
        {problem && (
          <Alert title="That did not work" className="lg:col-span-2">
            {problem}
          </Alert>
        )}
        <div className="flex flex-col gap-4">
          {seat.role === 'host' ? (
            <OwnTile {...part} />
          ) : (
            <LabPanel title={`You, ${seat.uid}`}>
              <p className="p-4 text-sm text-muted-foreground">
                You are in the audience: you watch and listen.
              </p>
            </LabPanel>
          )}
          <FaultPanel lab={lab} seat={seat} />
        </div>
        <div className="flex min-w-0 flex-col gap-4">
          <Others {...part} />
          <Events events={view.events} />
        </div>
      </main>
    </div>
  )
}
