import { useTranslation } from '@/lib/language/translate'
import { DoorLinkButton } from '../../frame/DoorLink'

/** For somebody whose phone is gone: closing is no way around it, recovery is the way back. */
export function LostPhoneNote({ onRecovery }: { onRecovery?: () => void }) {
  const t = useTranslation()
  return (
    <div className="flex flex-col items-center gap-2.5 text-sm text-muted-foreground">
      <p>{t('Closing this screen does not skip verification.')}</p>
      {onRecovery ? (
        <DoorLinkButton onClick={onRecovery}>{t('I no longer have this phone')}</DoorLinkButton>
      ) : (
        <p>{t('If you no longer have this phone, account recovery is handled separately.')}</p>
      )}
    </div>
  )
}
