/*
 * Draws the drawer in which a person adjusts the phone camera's lens and looks. The engine is
 * asked once per mount what this phone can do, and the answer decides which rows appear and how a
 * brightness change is converted. A change is shown first and then sent through the lens or looks
 * module, which remembers what the engine accepted. That remembered value is the fallback when a
 * change is refused, so the sheet itself owns nothing that has to outlive it.
 */
import { Flashlight, Moon, Sparkles, Sun, ZoomIn, type LucideIcon } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { RoomBackgroundPicker } from '@/components/backgrounds/RoomBackgroundPicker'
import { Drawer, DrawerContent, DrawerTitle } from '@/components/ui/Drawer'
import { Slider } from '@/components/ui/Slider'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { CameraFacts } from '../../dialog/dialogProps'
import { TouchUpControl } from '../../effects/TouchUpControl'
import { NativeVoiceClient, type CameraCapabilities } from '../bridge/NativeVoiceClient'
import {
  getNativeCameraControls,
  isNativeExposureSupported,
  NATIVE_CAMERA_ZOOM_MAX,
  setNativeCameraControl,
  type CameraControls,
} from './cameraControls'
import { getNativeCameraEffects, setNativeCameraEffects, type CameraEffects } from './cameraLooks'

type CameraProps = Pick<CameraFacts, 'background' | 'backgroundStatus' | 'canUploadBackground'> & {
  /**
   * Hides the lens rows when false. It is also the key of the sheet, so a change of it mounts the
   * sheet afresh.
   */
  isCameraOn: boolean
}

/**
 * Until the engine answers, and for good when it fails, the result is an empty object. Every lens
 * row then stays hidden, because each needs a positive sign of support.
 */
function useCameraCapabilities(): CameraCapabilities {
  const [capabilities, setCapabilities] = useState<CameraCapabilities>({})
  useEffect(() => {
    NativeVoiceClient.getCameraCapabilities().then(setCapabilities, (error: unknown) =>
      logger.warn('[NativeCamera] capabilities failed', errorMessageOf(error)),
    )
  }, [])
  return capabilities
}

/** Shows a change at once, and takes it back when the camera refuses it. */
function useCameraChanges(capabilities: CameraCapabilities) {
  // The getters are passed, not called, so React reads them once at mount. The values live in
  // their modules and therefore survive closing the drawer.
  const [controls, setControls] = useState(getNativeCameraControls)
  const [effects, setEffects] = useState(getNativeCameraEffects)
  const [message, setMessage] = useState('')
  // The display gets the full merged set, while the engine gets only the part that changed.
  const changeControls = (change: Partial<CameraControls>) => {
    setControls({ ...controls, ...change })
    setMessage('')
    setNativeCameraControl(change, capabilities).catch((error: unknown) => {
      logger.warn('[NativeCamera] lens change failed', errorMessageOf(error))
      // The module stores a value only after the engine took it, so this reads the last good one.
      // If zoom 1.4 was accepted and 1.5 is refused, the slider goes back to 1.4.
      setControls(getNativeCameraControls())
      setMessage(text("That didn't work on this camera."))
    })
  }
  const changeEffects = (change: Partial<CameraEffects>) => {
    setEffects({ ...effects, ...change })
    setMessage('')
    setNativeCameraEffects(change).catch((error: unknown) => {
      logger.warn('[NativeCamera] look change failed', errorMessageOf(error))
      // By the time this runs, the looks module has already put its former effects back, so the
      // switch returns to where it was.
      setEffects(getNativeCameraEffects())
      setMessage(text("Your phone couldn't apply that."))
    })
  }
  return { controls, effects, message, changeControls, changeEffects }
}

interface RowProps {
  icon: LucideIcon
  label: string
}

function Row({ icon: Icon, label, children }: RowProps & { children: ReactNode }) {
  return (
    <div className="flex min-h-14 items-center gap-3 px-4">
      <Icon aria-hidden className="size-5 shrink-0 text-highlight" />
      <span className="min-w-24 shrink-0 text-sm font-medium">{label}</span>
      <div className="flex flex-1 justify-end">{children}</div>
    </div>
  )
}

type SliderRowProps = RowProps & {
  value: number
  min: number
  max: number
  step: number
  onChange: (value: number) => void
}

/**
 * The slider works with a list of thumbs, so the single value is wrapped on the way in and
 * unpacked on the way out; an empty list keeps the present value. The no-drag attribute stops a
 * pull on the thumb from dragging the whole drawer.
 */
const SliderRow = ({ icon, label, value, onChange, ...range }: SliderRowProps) => (
  <Row icon={icon} label={label}>
    <Slider
      data-vaul-no-drag
      aria-label={label}
      {...range}
      value={[value]}
      onValueChange={([next = value]) => onChange(next)}
    />
  </Row>
)

/**
 * The label is used twice, as the visible text of the row and as the accessible name of the
 * switch.
 */
const SwitchRow = ({
  isOn,
  onChange,
  ...row
}: RowProps & { isOn: boolean; onChange: (isOn: boolean) => void }) => (
  <Row {...row}>
    <Switch aria-label={row.label} checked={isOn} onCheckedChange={onChange} />
  </Row>
)

/**
 * The two abilities have opposite defaults. The background picker is hidden only when the phone
 * says a plain no, so it already shows while the answer is pending; touch-up needs a clear yes.
 */
function Looks({
  background,
  backgroundStatus,
  canUploadBackground,
  capabilities,
}: CameraProps & { capabilities: CameraCapabilities }) {
  const t = useTranslation()
  // Without a background that carries touch-up data there is nothing to control, so not even the
  // notice about backgrounds appears.
  if (!background?.touchUp) return null
  return (
    <>
      {capabilities.virtualBackground !== false && !background.unavailable ? (
        <RoomBackgroundPicker background={background} canUpload={canUploadBackground} {...backgroundStatus} />
      ) : (
        <p className="text-sm text-muted-foreground">
          {t("This phone can't change your background, but everything else here works.")}
        </p>
      )}
      {capabilities.beauty && <TouchUpControl />}
    </>
  )
}

function CameraSheet(camera: CameraProps) {
  const t = useTranslation()
  const capabilities = useCameraCapabilities()
  const { controls, effects, message, changeControls, changeEffects } = useCameraChanges(capabilities)
  // With the camera off the lens counts as having no abilities, which removes zoom, brightness and
  // flashlight. The looks still get the real capabilities, so they can be chosen beforehand.
  const lens = camera.isCameraOn ? capabilities : {}
  // A phone that zooms to 8 is held to 2 and one that reaches 1.5 keeps 1.5. An unknown limit
  // becomes 0, which fails the test for more than 1 and hides the row.
  const zoomLimit = Math.min(lens.zoomMax ?? 0, NATIVE_CAMERA_ZOOM_MAX)
  // This is the same flag that the looks module checks before it sends. Showing the switches
  // without it would store choices that never reach the engine.
  const hasLooks = isBuildFeatureEnabled('NATIVE_CAMERA_LOOKS')
  return (
    <>
      {!camera.isCameraOn && (
        <p className="text-sm text-muted-foreground">{t('Turn your camera on to see these changes.')}</p>
      )}
      {hasLooks && <Looks {...camera} capabilities={capabilities} />}
      <section aria-label={t('Camera')} className="divide-y rounded-xl border bg-foreground/2 empty:hidden">
        {zoomLimit > 1 && (
          <SliderRow
            icon={ZoomIn}
            label={t('Zoom')}
            min={1}
            max={zoomLimit}
            step={0.1}
            value={controls.zoom}
            onChange={(zoom) => changeControls({ zoom })}
          />
        )}
        {isNativeExposureSupported(lens) && (
          <SliderRow
            icon={Sun}
            label={t('Brightness')}
            min={-1}
            max={1}
            step={0.05}
            value={controls.exposure}
            onChange={(exposure) => changeControls({ exposure })}
          />
        )}
        {lens.torch && (
          <SwitchRow
            icon={Flashlight}
            label={t('Flashlight')}
            isOn={controls.torch}
            onChange={(torch) => changeControls({ torch })}
          />
        )}
        {hasLooks && (
          <>
            <SwitchRow
              icon={Moon}
              label={t('Low light')}
              isOn={effects.lowLight}
              onChange={(lowLight) => changeEffects({ lowLight })}
            />
            <SwitchRow
              icon={Sparkles}
              label={t('Smooth grain')}
              isOn={effects.denoise}
              onChange={(denoise) => changeEffects({ denoise })}
            />
          </>
        )}
      </section>
      <p role="status" className="text-sm text-warning empty:hidden">
        {message && t(message)}
      </p>
    </>
  )
}

/** The lens and looks of the phone's own camera, in a sheet that leaves the picture above it in view. */
export function PhoneCameraControlsDialog({
  isOpen,
  onClose,
  ...camera
}: CameraProps & { isOpen: boolean; onClose: () => void }) {
  const t = useTranslation()
  // The drawer reports both opening and closing, and only closing is passed on. The key remounts
  // the sheet when the camera goes on or off: releasing the camera resets the lens values, and a
  // sheet that stayed mounted would go on showing the old zoom or flashlight.
  return (
    // oxlint-disable-next-line jsx-a11y/no-autofocus -- the sheet is modal: keyboards must land inside it
    <Drawer autoFocus open={isOpen} onOpenChange={(isStillOpen) => isStillOpen || onClose()}>
      <DrawerContent overlayClassName="bg-transparent backdrop-blur-none" aria-describedby={undefined}>
        <div className="mx-auto flex max-h-[60dvh] w-full max-w-lg flex-col gap-4 overflow-y-auto px-4 pt-2 pb-6">
          <DrawerTitle className="px-0">{t('Your camera')}</DrawerTitle>
          <CameraSheet key={String(camera.isCameraOn)} {...camera} />
        </div>
      </DrawerContent>
    </Drawer>
  )
}
