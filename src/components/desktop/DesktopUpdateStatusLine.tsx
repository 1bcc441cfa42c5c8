/*
 * Turns the shell's update status into an icon, a sentence and at most one button.
 * `describeStatus` makes that choice without rendering anything, and the component looks up the
 * icon and the button it names. While an update downloads, a bar is drawn below the sentence.
 * Checking needs one click; restarting goes through the confirming button, which asks when the
 * person is in a room.
 */
import { CircleCheck, Download, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import type { DesktopUpdateStatus } from '@/lib/platform/desktopBridge'
import { ConfirmTwiceButton, type ArmedButton } from './ConfirmTwiceButton'
import type { RunDesktopCommand } from './useDesktopApp'

/**
 * Keyed by the reason the shell gives. The keys are plain strings because a shell may send a
 * reason that the type doesn't know.
 */
const UPDATE_UNAVAILABLE_TEXTS: Record<string, string> = {
  dev: text('Updates only run in the installed app.'),
  mac: text('Automatic updates are coming to Mac soon.'),
  unsigned: text("This test build can't update on its own. Install the signed app to get automatic updates."),
  off: text('Automatic updates are turned off for this install.'),
}

/** The narrowest bar that still reads as one. */
const LEAST_BAR_PERCENT = 4

const ICONS = {
  quiet: <Download aria-hidden className="text-muted-foreground" />,
  busy: <Spinner className="text-muted-foreground" />,
  good: <CircleCheck aria-hidden className="text-success" />,
  bad: <TriangleAlert aria-hidden className="text-warning" />,
}

interface StatusView {
  icon: keyof typeof ICONS
  words: string
  /**
   * Left out when there is nothing to press, as during a check or a download.
   */
  offers?: 'check' | 'restart'
}

/**
 * The one place that maps a phase to what is shown. A new phase without a case of its own ends up
 * in the default and reads as idle.
 */
function describeStatus(status: DesktopUpdateStatus, t: Translate): StatusView {
  const failedInstall = t("The update didn't start installing. Try again in a moment.")
  switch (status.phase) {
    case 'unavailable': {
      // Checks own keys only: a reason such as "toString" would otherwise find an inherited
      // function. Unknown reasons read as "off".
      const reason = Object.hasOwn(UPDATE_UNAVAILABLE_TEXTS, status.reason) ? status.reason : 'off'
      return { icon: 'quiet', words: t(UPDATE_UNAVAILABLE_TEXTS[reason] ?? '') }
    }
    case 'checking':
      return { icon: 'busy', words: t('Checking for updates…') }
    case 'downloading': {
      const { version } = status
      // A percentage that is missing or not a number counts as 0, so the sentence never shows
      // "NaN%".
      const percent = status.percent || 0
      // An empty version picks the sentence without one, which avoids a gap in the text.
      const words = version
        ? t('Downloading version {version}… {percent}%', { version, percent })
        : t('Downloading the update… {percent}%', { percent })
      return { icon: 'busy', words }
    }
    case 'current':
      return { icon: 'good', words: t("You're on the latest version."), offers: 'check' }
    case 'ready': {
      // The update is still there after a failed start, so the offer stays "restart". In the error
      // phase below, the same words come with "check" instead.
      if (status.installFailed) return { icon: 'bad', words: failedInstall, offers: 'restart' }
      const { version } = status
      const words = version
        ? t('Version {version} is ready to install.', { version })
        : t('An update is ready to install.')
      return { icon: 'good', words, offers: 'restart' }
    }
    case 'error': {
      const words = status.installFailed
        ? failedInstall
        : t("Couldn't check for updates. Try again in a moment.")
      return { icon: 'bad', words, offers: 'check' }
    }
    // Covers "idle" as well as phases this code has no case for.
    default:
      return { icon: 'quiet', words: t('Updates download on their own in the background.'), offers: 'check' }
  }
}

interface DesktopUpdateStatusLineProps {
  /** Missing in the first versions of the desktop shell. */
  status: DesktopUpdateStatus | undefined
  inRoom: boolean
  armed: ArmedButton
  run: RunDesktopCommand
}

/** Where the app stands with its updates, and what the person can do about it. */
export function DesktopUpdateStatusLine({ status, inRoom, armed, run }: DesktopUpdateStatusLineProps) {
  const t = useTranslation()
  // A shell that sends no update status is treated as idle, so the person can still ask for a
  // check.
  const { icon, words, offers } = describeStatus(status ?? { phase: 'idle' }, t)
  // Both buttons are described here, but only the offered one is rendered. The type demands an
  // entry for each offer, so adding one to `StatusView` without a button fails the type check.
  const buttons: Record<NonNullable<typeof offers>, ReactNode> = {
    check: (
      <Button variant="outline" size="sm" onClick={() => void run('check-for-updates')}>
        {t('Check for updates')}
      </Button>
    ),
    restart: (
      <ConfirmTwiceButton
        {...armed}
        id="install-update"
        needsConfirmation={inRoom}
        label={t('Restart to update')}
        question={t('Leave the room and restart?')}
        onConfirm={() => void run('install-update')}
      />
    ),
  }
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-3">
      <div role="status" className="min-w-52 flex-1 text-sm">
        <span className="flex items-center gap-2 [&_svg]:size-4 [&_svg]:shrink-0">
          {ICONS[icon]}
          <span className="tabular-nums">{words}</span>
        </span>
        {status?.phase === 'downloading' && <ProgressBar percent={status.percent || 0} />}
      </div>
      {offers && buttons[offers]}
    </div>
  )
}

/**
 * Hidden from screen readers because the sentence above already gives the percentage. The width is
 * never below the least: 0 gives 4%, 2 gives 4% and 50 gives 50%. The outer span cuts off anything
 * wider than itself.
 */
function ProgressBar({ percent }: { percent: number }) {
  return (
    <span aria-hidden className="mt-2.5 block h-1 max-w-80 overflow-hidden rounded-full bg-muted">
      <span
        data-testid="desktop-update-progress"
        className="block h-full rounded-full bg-primary transition-[width] duration-400 ease-out motion-reduce:transition-none"
        style={{ width: `${Math.max(LEAST_BAR_PERCENT, percent)}%` }}
      />
    </span>
  )
}
