/*
 * Leads an attendee from a found room to the live screen. `ViewerGates` settles the password and
 * the name, then mounts `Attending`, which opens a session for the current viewer session id.
 * `ViewerScreen` follows that session's state and shows an obstacle, a loader or the watching
 * page. The `Door` record travels down through these components, while progress comes back through
 * callbacks such as `askDoor` and through the session's live state.
 */
import { KeyRound } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { type AnyRecord, firstText, textOf } from '@protocol/fields'
import { viewerMediaUid } from '@protocol/mediaUids'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { buildLoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage, preloadablePage } from '@/lib/lazy/lazyPage'
import { openSignIn } from '@/lib/links/openSignIn'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { sessionNounOf } from '@/public/model/page/sessionNoun'
import { readRoomPasswordToken, storeRoomPasswordToken } from '@/realtime/room/credentials/roomPassword'
import type { ViewerAddress } from '../identity/viewerAddress'
import {
  beginViewer,
  getViewerSessionId,
  readViewerPrejoinState,
  rememberViewerPrejoin,
  renewViewerSessionId,
} from '../identity/viewerSession'
import { OpenViewerSession } from '../join/OpenViewerSession'
import type { Attendee, Obstacle } from '../join/ViewerSession'
import { RefusalCard } from '../waiting-room/RefusalCard'
import { type EventBrand, readEventBrand } from '../waiting-room/usePublicWebinar'
import { TOKEN_WAIT_TEXTS } from './stage/chooseBanner'
import { channelStage } from './stage/lazyStages'

const watching = preloadablePage(() => import('./Watching'))
const AttendeePrejoin = lazyPage(() => import('../waiting-room/AttendeePrejoin'))
const waitingCard = preloadablePage(async () => ({
  default: (await import('../waiting-room/WaitingCard')).WaitingCard,
}))
const BeforeStart = lazyPage(() => import('../waiting-room/BeforeStart'))
const RoomPasswordGate = lazyPage(async () => ({
  default: (await import('@/audience/password/RoomPasswordGate')).RoomPasswordGate,
}))
const GuestWaitingRoom = lazyPage(async () => ({
  default: (await import('@/entry/waiting-room/screen/GuestWaitingRoom')).GuestWaitingRoom,
}))

/** Loaded early: the waiting card also says that the connection is lost. */
const preloadScreens = () => Promise.all([waitingCard.preload(), watching.preload()])

/** Loads the media channel's code, which the first attendees need, while they type their name. */
async function preloadSession(): Promise<void> {
  // Each step waits for the one before it, so a failed import rejects here and the later steps are
  // not started.
  await preloadScreens()
  await channelStage.preload()
  const { preloadMediaEngine } = await import('@/realtime/media/loadMediaEngine')
  preloadMediaEngine()
}

/** The room that was found, and how it is shown. */
export interface FoundRoom {
  address: ViewerAddress
  roomId: string
  meeting: AnyRecord
  webinar: AnyRecord | null
}

/**
 * The found room together with what `ViewerGates` derives from it on each render, so the object
 * itself is new every time.
 */
interface Door extends FoundRoom {
  brand: EventBrand
  isWebinar: boolean
  title: string
}

/** For a private room. */
export function SignInRequired() {
  const t = useTranslation()
  return (
    <StateCardPage
      Icon={KeyRound}
      title={t('This room is private')}
      body={t('Sign in required for this private room.')}
    >
      <Button size="lg" onClick={openSignIn}>
        {t('Sign in')}
      </Button>
    </StateCardPage>
  )
}

const Loader = ({ brand, label }: { brand: EventBrand; label?: string }) => (
  <LoaderScene
    variant="screen"
    label={label}
    brand={buildLoaderBrand({ ownerBrand: brand.owner, brandKit: brand })}
  />
)

function Password({ door: { address, roomId, brand }, onPassed }: { door: Door; onPassed: () => void }) {
  const keep = (token: string) => {
    // The waiting room knows the room only by the name in the address.
    for (const name of [roomId, address.room]) storeRoomPasswordToken(name, token)
    // Comes after the token is stored under both names, since passing leads straight on to code
    // that may read it, such as another request at the door.
    onPassed()
  }
  return <RoomPasswordGate roomName={roomId} brandName={brand.owner.name} onVerified={keep} />
}

/**
 * Maps what keeps the attendee out to a screen. The password and the waiting room both end in
 * `askDoor` on the same session. The password can turn up here even after the check in
 * `ViewerGates` let the attendee through, because that check looks only at the meeting record and
 * the stored token.
 */
function ObstacleScreen({
  door,
  viewer,
  obstacle,
}: {
  door: Door
  viewer: OpenViewerSession
  obstacle: Obstacle
}) {
  const t = useTranslation()
  const { roomId, webinarId, viewerSessionId, name, email, registrationToken } = viewer.attendee
  switch (obstacle.is) {
    case 'password':
      return <Password door={door} onPassed={viewer.askDoor} />
    case 'sign-in':
      return <SignInRequired />
    case 'refused':
      // The named props follow the spread and so override it: the attendee's own webinar id wins,
      // and the obstacle's fills in when there is none.
      return (
        <RefusalCard
          {...obstacle}
          webinarId={webinarId || obstacle.webinarId}
          isWebinar={door.isWebinar}
          noun={door.isWebinar ? sessionNounOf(door.webinar ?? door.meeting) : undefined}
        />
      )
    // Two reasons have screens of their own. Whatever else the reason says is handed to the
    // waiting card as its state.
    case 'waiting':
      if (obstacle.reason === 'not-started') return <BeforeStart {...door} />
      if (obstacle.reason === 'starting')
        return <Loader brand={door.brand} label={t('Starting any moment now…')} />
      return (
        <waitingCard.Page state={obstacle.reason} brand={door.brand} event={door.webinar ?? door.meeting} />
      )
    // An admission leads back to `askDoor`. An id that is already in use goes to `renewIdentity`,
    // which can replace it once.
    case 'waiting-room':
      return (
        <GuestWaitingRoom
          {...{
            meetingId: roomId,
            odId: viewerSessionId,
            odName: name,
            odEmail: email,
            webinarId,
            registrationToken,
          }}
          cameraOn={false}
          micOn={false}
          sessionTitle={door.title}
          ownerBrand={door.brand.owner}
          event={door.webinar}
          onAdmitted={viewer.askDoor}
          onIdInUse={viewer.renewIdentity}
        />
      )
  }
}

function ViewerScreen({ door, viewer }: { door: Door; viewer: OpenViewerSession }) {
  const t = useTranslation()
  // Either a seat or a media token is enough to count as in. The token is looked at only when
  // there is no seat.
  const { obstacle, tokenWait, isIn } = useLive(viewer.state, (state) => ({
    obstacle: state.obstacle,
    tokenWait: state.tokenWait,
    isIn: (state.seat ?? state.mediaToken) !== null,
  }))
  // Tested first, so an obstacle that comes up later replaces the watching page even while a seat
  // or token is still held.
  if (obstacle) return <ObstacleScreen door={door} viewer={viewer} obstacle={obstacle} />
  if (!isIn) return <Loader brand={door.brand} label={tokenWait ? t(TOKEN_WAIT_TEXTS[tokenWait]) : ''} />
  return (
    <watching.Page viewer={viewer} brand={door.brand} title={door.title} firstPanel={door.address.panel} />
  )
}

/**
 * Flattens the door, the address, the name and the viewer session id into the one record that a
 * session is opened with.
 */
function attendeeAt(
  { address, roomId, meeting, webinar, title, isWebinar }: Door,
  name: string,
  id: string,
): Attendee {
  const { room: roomInput, webinarId, registrationToken, email } = address
  const meetingId = firstText(meeting, 'id', '_id')
  // Becomes 0 when no media uid can be derived from the room and the id.
  const mediaUid = viewerMediaUid(roomId, id) ?? 0
  const room = { roomId, roomInput, webinarId, meetingId, eventName: title, isWebinar }
  // The webinar record decides the noun when there is one, otherwise the meeting does. A plain
  // meeting is never a live stream, whatever its noun.
  const isLiveStream = isWebinar && sessionNounOf(webinar ?? meeting) === 'live stream'
  return { ...room, isLiveStream, viewerSessionId: id, mediaUid, name, email, registrationToken }
}

/** Keeps one session, and so the seat, until the page ends or the viewer session id changes. */
function Attending({ door, name }: { door: Door; name: string }) {
  const navigate = useNavigate()
  // Kept unchanged for as long as this component is mounted, so that `renewIdentity` can tell
  // whether the id has been replaced already.
  const [firstId] = useState(() => getViewerSessionId(door.roomId))
  const [viewerSessionId, setViewerSessionId] = useState(firstId)
  const [running] = useState(() => createLive<OpenViewerSession | null>(null))
  const viewer = useLive(running)

  // An effect event sees the latest door and name without being a dependency. As `door` is a new
  // object on each render, listing it below would restart the session every time.
  const begin = useEffectEvent((id: string) => {
    const begun = new OpenViewerSession(attendeeAt(door, name, id), {
      navigate: (to, options) => void navigate(to, options),
      renewIdentity() {
        // Works once. If the first id is A, a call from its session switches to B and returns
        // true. The session for B then compares B with A, changes nothing and returns false.
        if (id === firstId) setViewerSessionId(renewViewerSessionId(door.roomId))
        return id === firstId
      },
    })
    // Published before the start, so the screen is already bound to the session whose state is
    // about to change.
    running.set(begun)
    return begun.start()
  })
  // What `start` returns serves as the cleanup, so the old session is ended before one with a new
  // id begins, and also on unmount.
  useEffect(() => begin(viewerSessionId), [viewerSessionId])
  // Only a head start, so a failure is dropped here and does not disturb the session.
  useEffect(() => void preloadScreens().catch(() => undefined), [])

  return viewer ? <ViewerScreen door={door} viewer={viewer} /> : <Loader brand={door.brand} />
}

/** What comes before the room's door, in this order: its password, then the attendee's name. */
export function ViewerGates(found: FoundRoom) {
  const { address, roomId, meeting, webinar } = found
  const brand = readEventBrand(webinar, meeting.ownerBrand)
  const title = firstText(webinar ?? {}, 'title', 'name') || firstText(meeting, 'name')
  // The type in the address wins. Without one, a webinar id in the address means a webinar, and
  // only then is the meeting's own session type asked.
  const isWebinar = isWebinarLikeSessionType(
    address.type ?? (address.webinarId ? 'webinar' : textOf(meeting.sessionType)),
  )
  const door = { ...found, brand, title, isWebinar }
  useOwnerBrandTitle(brand.owner)

  // Worked out once, on mount. All three must hold: the room demands a password, the role is
  // guest, and no token is stored for this room id.
  const [needsPassword, setNeedsPassword] = useState(
    () => meeting.requirePassword === true && meeting.role === 'guest' && !readRoomPasswordToken(roomId),
  )
  // Null means that the name has yet to be asked for. After a completed prejoin, the remembered
  // name is preferred to the one in the address.
  const [name, setName] = useState(() => {
    const prejoin = readViewerPrejoinState(roomId, address.webinarId)
    return prejoin.complete ? prejoin.name || address.name : null
  })
  // `beginViewer` has to come first, because setting the name mounts `Attending`, which reads the
  // viewer session id at once.
  const join = (given: string) => {
    beginViewer(roomId, given)
    setName(given)
  }
  // Also runs when the name was restored and not typed, so the prejoin is remembered under both
  // the room and the webinar id in either case.
  useEffect(() => {
    if (name !== null) rememberViewerPrejoin([roomId, address.webinarId], name)
  }, [roomId, address.webinarId, name])

  const loader = <Loader brand={brand} />
  const prejoin = { address, roomId, webinarId: address.webinarId, isWebinar, title, brand, loader }
  return (
    <LoadBoundary pending={loader}>
      {needsPassword && <Password door={door} onPassed={() => setNeedsPassword(false)} />}
      {!needsPassword && name === null && (
        <AttendeePrejoin {...prejoin} preload={preloadSession} onJoin={join} />
      )}
      {!needsPassword && name !== null && <Attending door={door} name={name} />}
    </LoadBoundary>
  )
}
