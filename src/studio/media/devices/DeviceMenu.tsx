/*
 * Shows the pickable microphones or cameras and, below them, a button to the settings dialog. The
 * picker is read from the studio's shared device record, so the list appears once one has been put
 * there; the settings button doesn't wait for it.
 */
import { Settings } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { CameraMenu, MicrophoneMenu } from '@/realtime/local-media/devices/picker/DeviceMenus'
import { useStudio } from '../../state/useStudio'
import { useDevices } from './devicesOf'

/** The devices of one kind, and the way on to their settings. */
export default function DeviceMenu({ kind, onClose }: { kind: 'audio' | 'camera'; onClose: () => void }) {
  const t = useTranslation()
  const studio = useStudio()
  const { picker } = useDevices()
  const Menu = kind === 'audio' ? MicrophoneMenu : CameraMenu
  const openSettings = () => {
    // The menu closes before the dialog opens. The kind doubles as the name of the dialog's first
    // tab, 'audio' or 'camera'.
    onClose()
    studio.panels.openDialog('settings', { initialTab: kind })
  }
  return (
    <>
      {picker && <Menu picker={picker} onChosen={onClose} />}
      <div className="mt-1 border-t pt-1">
        <Button variant="ghost" className="w-full justify-start px-2.5 font-normal" onClick={openSettings}>
          <Settings aria-hidden />
          {t('Device Settings')}
        </Button>
      </div>
    </>
  )
}
