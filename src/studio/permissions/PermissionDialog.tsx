/*
 * Explains a blocked camera or microphone and offers three ways on: to the settings or a reload,
 * without the device, or another try. The device picks the wording from a table, and the steps are
 * worked out from the browser and platform at render time. Each way except the first closes the
 * dialog before calling back to the owner. Closing it by other means counts as going on without
 * the device.
 */
import { MicOff, VideoOff } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { text, useTranslation } from '@/lib/language/translate'
import { getNativePlatform } from '@/lib/platform/device'
import { openIosAppSettings } from '@/lib/platform/phone/openIosAppSettings'
import { renderBoldMarkup } from '@/lib/studio/markup'
import type { DialogProps } from '../places/Place'
import { iosBrowserName, permissionSteps, type BlockedDevice } from './permissionSteps'

/**
 * The keys must match BlockedDevice, since the device indexes this table directly. The sentences
 * are translated when they are rendered, so they follow the language in use then.
 */
const WORDS = {
  camera: {
    Icon: VideoOff,
    title: text('Camera Access Required'),
    description: text(
      'Your camera is blocked. To use your camera in this studio session, you need to allow camera access in your browser or device settings.',
    ),
    heading: text('How to enable camera'),
    dismiss: text('Continue without camera'),
    retry: text('Try camera again'),
  },
  microphone: {
    Icon: MicOff,
    title: text('Microphone Access Required'),
    description: text(
      'Your microphone is blocked. To speak in this studio session, you need to allow microphone access in your browser or device settings.',
    ),
    heading: text('How to enable microphone'),
    dismiss: text('Continue without microphone'),
    retry: text('Try microphone again'),
  },
}

/**
 * Gathers what the browser says about itself and leaves the choice of steps to permissionSteps,
 * which can so be tested without a browser.
 */
function Steps({ device }: { device: BlockedDevice }) {
  const t = useTranslation()
  // An iPad asking for desktop pages reports MacIntel like a Mac, but with several touch points,
  // for example 5. A Mac reports 0 and so gets the computer's steps.
  const { userAgent, platform, maxTouchPoints } = navigator
  const steps = permissionSteps(device, {
    userAgent,
    nativePlatform: getNativePlatform(),
    isDesktopIpad: platform === 'MacIntel' && maxTouchPoints > 1,
  })
  return (
    <section className="rounded-xl border bg-muted/40 p-4">
      <h3 className="mb-3 text-sm font-semibold">{t(WORDS[device].heading)}</h3>
      <ol className="grid gap-2.5 text-sm text-muted-foreground [&_strong]:font-medium [&_strong]:text-foreground">
        {steps.map((step, index) => (
          <li key={step} className="flex items-baseline gap-3">
            <span
              aria-hidden
              className="grid size-6 shrink-0 place-items-center rounded-full border bg-background text-xs font-semibold text-foreground"
            >
              {index + 1}
            </span>
            <span>{renderBoldMarkup(t(step, { browser: iosBrowserName(userAgent) }))}</span>
          </li>
        ))}
      </ol>
    </section>
  )
}

interface PermissionDialogProps extends DialogProps {
  device: BlockedDevice
  /** The person goes on without the device. */
  onDismiss: () => void
  /**
   * Called after the dialog has closed, so the owner may open it again if the device is still
   * blocked.
   */
  onRetry: () => void
}

/** Says that a device is blocked, and how to allow it again on this platform and in this browser. */
export default function PermissionDialog({
  isOpen,
  onClose,
  device,
  onDismiss,
  onRetry,
}: PermissionDialogProps) {
  const t = useTranslation()
  const { Icon, ...words } = WORDS[device]
  // The same test picks the button's label and its action, so the two can't drift apart.
  const opensSettings = getNativePlatform() === 'ios'
  const reEnable = () => {
    // Outside the iOS app the first test is true and the settings aren't tried. Inside it, the
    // page reloads only if opening the settings reports failure.
    if (!opensSettings || !openIosAppSettings()) window.location.reload()
  }
  // Closing comes first, so that whatever the callback opens isn't closed again. The returned
  // function ignores its arguments, which lets it serve both as a click handler and as
  // onOpenChange.
  const closeAnd = (act: () => void) => () => {
    onClose()
    act()
  }
  return (
    <Dialog open={isOpen} onOpenChange={closeAnd(onDismiss)}>
      <DialogContent
        className="max-w-md"
        onEscapeKeyDown={(event) => event.stopPropagation()}
        // The first button reloads the page, so a stray Enter must not find it focused.
        onOpenAutoFocus={(event) => {
          // Without this the dialog would focus its first button. The focus goes to the dialog's
          // content instead, so that keyboard and screen reader users still start inside it.
          event.preventDefault()
          if (event.target instanceof HTMLElement) event.target.focus()
        }}
      >
        <span className="grid size-11 place-items-center rounded-xl bg-warning/15 text-warning">
          <Icon aria-hidden className="size-5" />
        </span>
        <DialogHeader>
          <DialogTitle>{t(words.title)}</DialogTitle>
          <DialogDescription>{t(words.description)}</DialogDescription>
        </DialogHeader>
        <Steps device={device} />
        <div className="grid gap-2">
          <Button onClick={reEnable}>{opensSettings ? t('Open Settings') : t('Reload & Re-enable')}</Button>
          <Button variant="outline" onClick={closeAnd(onDismiss)}>
            {t(words.dismiss)}
          </Button>
          <Button variant="ghost" size="sm" onClick={closeAnd(onRetry)}>
            {t(words.retry)}
          </Button>
        </div>
      </DialogContent>
    </Dialog>
  )
}
