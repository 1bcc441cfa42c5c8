import { useAction } from '@/components/actions/useAction'
import { useTranslation } from '@/lib/language/translate'
import { BusyButton, StatusBox } from './IntegrationDialog'

interface PausedLinkProps {
  /** Where it leads. */
  target?: string
  resume: () => Promise<unknown>
  onRefresh: () => Promise<unknown>
}

/**
 * A clinic's connection that is paused because whoever made it has left or is unknown. One press
 * switches it on again.
 */
export function PausedLink({ target, resume, onRefresh }: PausedLinkProps) {
  const t = useTranslation()
  const goOn = useAction(() => resume().then(onRefresh))
  return (
    <StatusBox isWell={false} title={t('This connection is paused')}>
      {target && <p>{target}</p>}
      <p>{t('We know of nobody here who set it up. Switch it on if it may learn who visits the clinic.')}</p>
      <BusyButton className="mt-1 self-start" size="sm" isBusy={goOn.isBusy} onClick={() => void goOn.run()}>
        {t('Switch on')}
      </BusyButton>
    </StatusBox>
  )
}
