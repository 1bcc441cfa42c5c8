/*
 * Explains in numbered steps how to allow screen recording on a Mac. Both buttons end the pending
 * pick with null, and the primary one asks for the system settings first. No capture starts from
 * here, so the person has to share again afterwards.
 */
import { ShieldCheck } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import {
  STUDIO_DIALOG_PRIMARY_BUTTON_STYLE,
  STUDIO_DIALOG_SECONDARY_BUTTON_STYLE,
} from '@/components/ui/studioDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { chooseScreenShareSource, openScreenRecordingSettings } from '@/lib/platform/screenSharePicks'
import { PickerHeading } from './PickerHeading'

/**
 * The order here is the numbering on screen, index 0 showing as 1. The steps are translated at
 * render, and each text is also its list key, so no two may be alike.
 */
const STEPS = [
  text('Open System Settings and go to Privacy & Security, then Screen Recording.'),
  text('Turn on Halvo Studio.'),
  text('Choose Quit & Reopen when your Mac asks, then share again.'),
]

/**
 * The pick is cancelled without waiting for the settings to open, since the last step has the
 * person reopen the app and share anew.
 */
function openSettings() {
  void openScreenRecordingSettings()
  chooseScreenShareSource(null)
}

/** Shows the way to the permission without which a Mac shares no screen. */
export function ScreenRecordingPermissionPanel() {
  const t = useTranslation()
  return (
    <>
      <PickerHeading icon={ShieldCheck} title={t('Let Halvo Studio share your screen')}>
        {t('Your Mac needs your OK first. It only takes a moment:')}
      </PickerHeading>
      <ol className="space-y-3 py-2">
        {STEPS.map((step, index) => (
          <li key={step} className="flex gap-3 text-sm leading-6">
            <span
              aria-hidden
              className="grid size-6 shrink-0 place-items-center rounded-full bg-white/10 text-xs font-semibold"
            >
              {index + 1}
            </span>
            {t(step)}
          </li>
        ))}
      </ol>
      <DialogFooter>
        <Button
          variant="ghost"
          className={STUDIO_DIALOG_SECONDARY_BUTTON_STYLE}
          onClick={() => chooseScreenShareSource(null)}
        >
          {t('Not now')}
        </Button>
        <Button className={STUDIO_DIALOG_PRIMARY_BUTTON_STYLE} onClick={openSettings}>
          {t('Open System Settings')}
        </Button>
      </DialogFooter>
    </>
  )
}
