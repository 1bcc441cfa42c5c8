/*
 * Renders the pen and laser buttons, and the options behind the laser button. Both components read
 * the facts of pointingOf, so buttons, refusals and options follow the room together. Presses go
 * back through togglePen and toggleLaser, which see to it that picking up one tool puts down the
 * other. The laser color goes a separate way: it is stored in the studio settings, and toggleLaser
 * reads it from there when it claims the laser.
 */
import { MousePointerClick, PenLine } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import { LASER_COLORS } from '@/stage/sharing/pointing/palettes'
import { Swatch } from '@/stage/sharing/pointing/Swatch'
import { StudioControl } from '../../../controls/StudioControl'
import { WithOptions } from '../../../controls/WithOptions'
import { useStudio, useStudioRole } from '../../../state/useStudio'
import { pointingOf, reportFailure } from './Pointing'

function LaserOptions() {
  const t = useTranslation()
  const studio = useStudio()
  const { canManage } = useStudioRole()
  // The switch asks the opposite of what the room stores: turning it on sends
  // emitLaserPointerDisable(false). laserHolder is null while this person holds the laser, so the
  // stop button can only name somebody else.
  const { laserHolder, isLaserOff } = useLive(pointingOf(studio).facts)
  const chosen = useLive(studioSettings, (settings) => settings.laserPointerColor)
  return (
    <div className="space-y-3 p-2">
      <div role="group" aria-label={t('Laser color')} className="grid grid-cols-4 justify-items-center">
        {LASER_COLORS.map(({ id, label, trailColor }) => (
          <Swatch
            key={id}
            label={label}
            fill={trailColor}
            isChosen={id === chosen}
            onChoose={() => updateStudioSettings({ laserPointerColor: id })}
          />
        ))}
      </div>
      {canManage && (
        <label className="flex items-center justify-between gap-3 border-t pt-3 text-sm font-medium">
          {t('Allow the laser pointer')}
          <Switch
            checked={!isLaserOff}
            onCheckedChange={(isOn) => void reportFailure(studio.room.get().emitLaserPointerDisable(!isOn))}
          />
        </label>
      )}
      {canManage && laserHolder && (
        <Button
          variant="outline"
          className="w-full"
          onClick={() => void reportFailure(studio.room.get().emitLaserPointerForceRelease())}
        >
          <span className="truncate">{t("Stop {name}'s pointer", { name: laserHolder })}</span>
        </Button>
      )}
    </div>
  )
}

/** Pick up the pen or the laser. Both are there only while a screen or a contract is shared. */
export default function PointingControls() {
  const t = useTranslation()
  const { facts, pen, togglePen, toggleLaser } = pointingOf(useStudio())
  const { shareId, holdsLaser, laserHolder, laserRefusal, penRefusal } = useLive(facts)
  const isDrawing = useLive(pen, ({ isOn }) => isOn)
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // every render.
  if (!shareId) return null
  // Null while the laser is free or in this person's own hand. A refusal of their own goes before
  // it: someone with locked controls reads about the lock, even while another person is pointing.
  const inUse = laserHolder && t('{name} is using the laser pointer', { name: laserHolder })
  return (
    <>
      <StudioControl
        icon={PenLine}
        className="studio-pointing"
        caption={t('Annotate')}
        tone={isDrawing ? 'on' : 'plain'}
        aria-pressed={isDrawing}
        unavailableReason={penRefusal && t(penRefusal)}
        onClick={togglePen}
      />
      <WithOptions label={t('Laser pointer options')} renderOptions={() => <LaserOptions />}>
        <StudioControl
          icon={MousePointerClick}
          caption={t('Laser')}
          label={t('Laser pointer')}
          tone={holdsLaser ? 'on' : 'plain'}
          aria-pressed={holdsLaser}
          unavailableReason={laserRefusal ? t(laserRefusal) : inUse}
          onClick={() => void toggleLaser()}
        />
      </WithOptions>
    </>
  )
}
