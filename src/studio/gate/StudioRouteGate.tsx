import { useEffect, useEffectEvent, useState, type ReactElement } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { useEndedWebinarId } from '@/entry/event-gate/endedWebinar'
import { EventJoinLifecycleGate } from '@/entry/event-gate/EventJoinLifecycleGate'
import { keepOwnLink } from '@/entry/links/registration/keepOwnLink'
import { isGuestEntry } from '@/entry/prejoin/entryRules'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { lazyPage, preloadablePage } from '@/lib/lazy/lazyPage'
import { useAuth } from '@/lib/session/AuthProvider'
import type { User } from '@/lib/session/user'
import { buildPostEventReplayPath } from '@/public/model/replay/replayPaths'
import { ChatComposerProvider } from '@/realtime/room/ChatComposerProvider'
import { describeEntry } from './describeEntry'
import { PendingScreen } from './screens/PendingScreen'
import { StreamSetupStep } from './screens/StreamSetupStep'
import { readStudioAddress, type StudioAddress } from './studioAddress'
import { useEntryWay, type EntryWay } from './useEntryWay'

const { Page: StudioPage, preload: preloadStudioPage } = preloadablePage(() => import('../StudioPage'), {
  pageEntry: true,
})
/** Loaded apart from the Studio, because a reload during a meeting doesn't need it. */
const { Page: StudioPrejoin, preload: preloadPrejoin } = preloadablePage(
  () => import('./screens/StudioPrejoin'),
  { pageEntry: true },
)
const importScreens = () => import('./screens/ClosedGateScreen')
const ClosedGateScreen = lazyPage(async () => ({ default: (await importScreens()).ClosedGateScreen }))
const LinkChoiceScreen = lazyPage(async () => ({ default: (await importScreens()).LinkChoiceScreen }))
const LostSignInScreen = lazyPage(async () => ({ default: (await importScreens()).LostSignInScreen }))
const RoomPasswordGate = lazyPage(async () => ({
  default: (await import('@/audience/password/RoomPasswordGate')).RoomPasswordGate,
}))
const StudioWaitingRoom = lazyPage(() => import('./screens/StudioWaitingRoom'), { pageEntry: true })

/** Moves on in place of this page, so that Back does not lead into the room again. */
function useLeavePage(): (address: string) => void | Promise<void> {
  const navigate = useNavigate()
  return (address) => {
    // The question about unsaved changes must not keep a person in a room that they have to leave.
    unsavedWork.clear()
    return address.startsWith('/') ? navigate(address, { replace: true }) : window.location.replace(address)
  }
}

/** The address to open instead of the Studio; empty if the link leads into the Studio. */
function useDetour({ address, lookup, registration, room, step }: EntryWay): string {
  const endedWebinarId = useEndedWebinarId()
  if (step.at === 'signed-out') return ''
  if (lookup?.to === 'elsewhere') return lookup.address
  if (!endedWebinarId || step.at === 'pending' || lookup?.to !== 'room') return ''
  // The hosts may have resumed the webinar. The registration's answer says so.
  const goesOn = lookup.isStillIn || registration?.meeting?.meetingEnded === false
  return room.standing || goesOn ? '' : keepOwnLink(buildPostEventReplayPath(endedWebinarId), address.search)
}

function Entrance({ address, account }: { address: StudioAddress; account: User | null }) {
  // The user stays the same during the meeting, even if the sign-in expires.
  const [user] = useState(account)
  const way = useEntryWay(address, user)
  const { step, steps, lookup, choices } = way
  const needsPrejoin = choices === null
  useEffect(() => {
    // It loads while the room is looked up; a failure shows when it is due.
    if (needsPrejoin) preloadPrejoin().catch(() => undefined)
  }, [needsPrejoin])
  const entry = describeEntry(way, user)
  const brand = { brandName: entry.ownerBrand.name, loaderBrand: entry.loaderBrand }
  useOwnerBrandTitle(entry.ownerBrand, { pending: step.at === 'pending' })

  const navigate = useLeavePage()
  const detour = useDetour(way)
  const takeDetour = useEffectEvent(navigate)
  useEffect(() => void (detour && takeDetour(detour)), [detour])

  const pending = <PendingScreen awaits="room" {...brand} />
  const whenLoaded = (screen: ReactElement) => <LoadBoundary pending={pending}>{screen}</LoadBoundary>
  // Whoever is sent to the waiting room finds what they were writing when they are back. All other
  // steps drop it: another person may take them.
  const withDrafts = (screen: ReactElement) =>
    whenLoaded(<ChatComposerProvider>{screen}</ChatComposerProvider>)
  if (detour) return pending
  switch (step.at) {
    case 'pending':
      return <PendingScreen awaits={user && address.asksAsHost ? 'host-access' : 'room'} />
    case 'closed': {
      const onWaitForNext = entry.registrationToken ? undefined : steps.waitForNext
      return whenLoaded(
        <ClosedGateScreen
          state={step.state}
          webinarId={entry.webinarId}
          onWaitForNext={onWaitForNext}
          {...brand}
        />,
      )
    }
    case 'signed-out':
      return whenLoaded(<LostSignInScreen onGoOnAsGuest={steps.goOnAsGuest} {...brand} />)
    case 'choice':
      return whenLoaded(
        <LinkChoiceScreen choices={lookup?.to === 'choice' ? lookup.choices : []} onPick={steps.pick} />,
      )
    case 'password':
      return whenLoaded(
        <RoomPasswordGate
          roomName={entry.room.key}
          brandName={brand.brandName}
          onVerified={steps.passPassword}
        />,
      )
    case 'prejoin':
      return whenLoaded(
        <StreamSetupStep entry={entry}>
          <StudioPrejoin way={way} entry={entry} preload={preloadStudioPage} />
        </StreamSetupStep>,
      )
    case 'waiting-room':
      return withDrafts(
        <StudioWaitingRoom
          entry={entry}
          address={way.address}
          sessionTitle={way.registration?.meeting?.title}
          isNotStarted={lookup?.to === 'room' && lookup.isNotStarted}
          planned={entry.planned}
          waitsAnyway={lookup?.to === 'room' && (lookup.isCancelled || lookup.isElsewhere)}
          onAdmitted={steps.admit}
          onRoomDeleted={steps.onRoomDeleted}
          onIdInUse={steps.renewIdentity}
        />,
      )
    case 'live':
      return withDrafts(
        <StudioPage
          key={`${entry.participantId}:${entry.mediaUid}`}
          entry={entry}
          gate={{ ...steps, navigate }}
        />,
      )
  }
}

function IdentityGate({ address }: { address: StudioAddress }) {
  const { user: currentUser, isLoadingAuth } = useAuth()
  const [authChecked, setAuthChecked] = useState(!isLoadingAuth)
  if (!isLoadingAuth && !authChecked) setAuthChecked(true)
  const isGuest = isGuestEntry({ isGuestParam: address.asksAsGuest, authChecked, currentUser })
  const needsNoAccount = isGuest || address.recorder !== null
  if (!authChecked && !needsNoAccount) return <PendingScreen awaits="identity" />
  return <Entrance address={address} account={needsNoAccount ? null : currentUser} />
}

/** The page behind every room link: it takes somebody from the address to the live Studio. */
export default function StudioRouteGate() {
  const address = readStudioAddress(useLocation().search, useParams().roomId)
  return (
    <EventJoinLifecycleGate managersMayReopen>
      <IdentityGate key={`${address.requestedRoom}:${address.webinarId}`} address={address} />
    </EventJoinLifecycleGate>
  )
}
