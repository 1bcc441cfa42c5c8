/*
 * Puts together the desktop app's settings panel from the state that the shell reports and the
 * commands it accepts. State comes down from `useDesktopApp` through one set of props, and a click
 * goes back up as a command; the switches and numbers change when the shell reports its new state.
 * The buttons that ask before acting share one armed id, so at most one question is open in the
 * whole panel. Being in a room decides whether reloading and updating have to ask, and keeps the
 * panel from looking for updates on its own.
 */
import { Maximize, Power, RotateCw, ZoomIn } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Card } from '@/components/ui/Card'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import type { DesktopAppState } from '@/lib/platform/desktopBridge'
import { ConfirmTwiceButton, type ArmedButton } from './ConfirmTwiceButton'
import { DesktopSettingRow } from './DesktopSettingRow'
import { desktopShortcutLabels } from './desktopShortcutLabels'
import { DesktopUpdateStatusLine } from './DesktopUpdateStatusLine'
import { DesktopZoomControl } from './DesktopZoomControl'
import { useDesktopApp, type RunDesktopCommand } from './useDesktopApp'

/**
 * A platform that isn't listed here shows the translated word "desktop" instead.
 */
const DESKTOP_PLATFORM_NAMES: Record<string, string> = { darwin: 'Mac', win32: 'Windows', linux: 'Linux' }

interface PanelProps {
  state: DesktopAppState
  run: RunDesktopCommand
  inRoom: boolean
  /**
   * Handed to the confirming buttons unchanged. Separate state for each row would let two
   * questions stand open together.
   */
  armed: ArmedButton
}

/** Version, updates, zoom, full screen, reload and quit of the desktop app; nothing outside it. */
export function DesktopAppSettings({ inRoom = false }: { inRoom?: boolean }) {
  const t = useTranslation()
  const { available, state, run } = useDesktopApp()
  // The id of the button that waits for its second click, or null. Arming "quit" while "reload" is
  // armed replaces the id, which puts the reload button back to its label.
  const [armedId, setArmedId] = useState<string | null>(null)

  const looksForUpdates = available && !inRoom
  // Runs on opening outside a room, and again when the person leaves a room with the panel open,
  // since `looksForUpdates` then turns from false to true. It doesn't wait for the first state.
  useEffect(() => {
    if (looksForUpdates) void run('refresh-update-status')
  }, [looksForUpdates, run])

  // Stays below the hooks, which have to run in the same order on each render. `state` is null
  // until the shell has answered or pushed something.
  if (!available || !state) return null
  const panel: PanelProps = { state, run, inRoom, armed: { armedId, setArmedId } }
  return (
    <section aria-label={t('Desktop app')} data-testid="desktop-app-settings" className="grid gap-4">
      <AppCard {...panel} />
      <Card className="divide-y">
        <DisplayRows {...panel} />
        <ReloadRow {...panel} />
        <QuitRow {...panel} />
      </Card>
    </section>
  )
}

/**
 * The update line sits in this card but takes part in the shared arming, because restarting to
 * update also leaves the room.
 */
function AppCard({ state, run, inRoom, armed }: PanelProps) {
  const t = useTranslation()
  const platform = DESKTOP_PLATFORM_NAMES[state.platform] ?? t('desktop')
  return (
    <Card className="grid gap-4 p-4">
      <div className="flex items-center gap-4">
        <img src="/halvo-mark.svg" alt="" className="size-12 shrink-0" />
        <div className="min-w-0">
          <h3 className="text-base font-semibold tracking-tight">
            {t('Halvo Studio for {platform}', { platform })}
          </h3>
          <p className="text-sm text-muted-foreground">
            {t('Version {version}', { version: state.version })}
          </p>
        </div>
      </div>
      <DesktopUpdateStatusLine status={state.update} inRoom={inRoom} armed={armed} run={run} />
    </Card>
  )
}

/**
 * The full screen switch holds no state of its own: it sends a toggle and shows
 * `state.fullScreen`, so it moves once the shell reports the change.
 */
function DisplayRows({ state, run }: PanelProps) {
  const t = useTranslation()
  const keys = desktopShortcutLabels(state.platform)
  return (
    <>
      <DesktopSettingRow
        Icon={ZoomIn}
        title={t('App zoom')}
        hint={t('Make everything in the app bigger or smaller.')}
        keys={keys.zoom}
      >
        <DesktopZoomControl state={state} run={run} />
      </DesktopSettingRow>
      <DesktopSettingRow
        Icon={Maximize}
        title={t('Full screen')}
        hint={t('Fill the whole screen with Studio.')}
        keys={[keys.fullScreen]}
      >
        <Switch
          aria-label={t('Full screen')}
          checked={state.fullScreen}
          onCheckedChange={() => void run('toggle-fullscreen')}
        />
      </DesktopSettingRow>
    </>
  )
}

/**
 * Outside a room both buttons act on the first click. Inside one they ask, and their ids have to
 * differ: with the same id, one click would turn both into questions.
 */
function ReloadRow({ state, run, inRoom, armed }: PanelProps) {
  const t = useTranslation()
  const keys = desktopShortcutLabels(state.platform)
  return (
    <DesktopSettingRow
      Icon={RotateCw}
      title={t('Reload')}
      hint={
        inRoom
          ? t('Reloading takes you out of this room for a moment.')
          : t('Force reload also fetches the app fresh.')
      }
      keys={[keys.reload, keys.forceReload]}
    >
      <ConfirmTwiceButton
        {...armed}
        id="reload"
        needsConfirmation={inRoom}
        label={t('Reload')}
        question={t('Leave the room and reload?')}
        onConfirm={() => void run('reload')}
      />
      <ConfirmTwiceButton
        {...armed}
        id="force-reload"
        needsConfirmation={inRoom}
        label={t('Force reload')}
        question={t('Leave the room and force reload?')}
        onConfirm={() => void run('force-reload')}
      />
    </DesktopSettingRow>
  )
}

/**
 * Quitting asks outside a room too; being in one changes just the wording of the question.
 */
function QuitRow({ state, run, inRoom, armed }: PanelProps) {
  const t = useTranslation()
  return (
    <DesktopSettingRow
      Icon={Power}
      title={t('Quit Halvo Studio')}
      hint={t('Closes the app completely.')}
      keys={[desktopShortcutLabels(state.platform).quit]}
    >
      <ConfirmTwiceButton
        {...armed}
        id="quit"
        needsConfirmation
        tone="danger"
        label={t('Quit')}
        question={inRoom ? t('Leave the room and quit?') : t('Click again to quit')}
        onConfirm={() => void run('quit')}
      />
    </DesktopSettingRow>
  )
}
