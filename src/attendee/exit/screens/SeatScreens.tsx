/*
 * Two cards for a seat that can be open in only one place: one for the device that finds it taken,
 * one for the window that lost it. Both get a path or null, and offer their button only if there
 * is a path. The first puts the device's id into the link itself, while the second hands its path
 * to the caller.
 */
import { MonitorSmartphone } from 'lucide-react'
import { Link } from 'react-router'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'

/** Adds to the path that this device wants to take over the seat. */
function takeSeatPath(path: string): string {
  // The origin is there only because URL can't parse a bare path. It is dropped again below, so
  // "/a?x=1#b" on device d1 becomes "/a?x=1&switch=d1#b".
  const url = new URL(path, window.location.origin)
  url.searchParams.set('switch', getRegistrationDeviceId())
  return url.pathname + url.search + url.hash
}

/** For somebody whose personal link is open on another device. */
export function SeatInUseScreen({ rejoinPath }: { rejoinPath: string | null }) {
  const t = useTranslation()
  return (
    <StateCardPage
      Icon={MonitorSmartphone}
      title={t('This seat is in use on another device')}
      body={t(
        rejoinPath
          ? 'Your personal link holds one seat. If you use it here, the other device leaves the session.'
          : 'Your personal link holds one seat. Leave on the other device, then open the link again.',
      )}
    >
      {rejoinPath && (
        <Button asChild size="lg">
          <Link to={takeSeatPath(rejoinPath)}>{t('Use it here')}</Link>
        </Button>
      )}
    </StateCardPage>
  )
}

export interface SwitchedDeviceScreenProps {
  /**
   * Null hides the button, and the card then only says that the window can be closed.
   */
  switchBackPath: string | null
  onSwitchBack: (path: string) => void
}

/** For somebody who went on in another window or on another device. */
export function SwitchedDeviceScreen({ switchBackPath, onSwitchBack }: SwitchedDeviceScreenProps) {
  const t = useTranslation()
  return (
    <StateCardPage
      Icon={MonitorSmartphone}
      title={t('You opened this session elsewhere')}
      body={t('The session goes on where you opened it last. You can close this window.')}
    >
      {switchBackPath && (
        <Button size="lg" onClick={() => onSwitchBack(switchBackPath)}>
          {t('Switch back')}
        </Button>
      )}
    </StateCardPage>
  )
}
