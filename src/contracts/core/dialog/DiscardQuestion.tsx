import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { ContractDialog } from './ContractDialog'

/** Asks before changes are thrown away. Over a native dialog, a question of the kit could not be pressed. */
export function DiscardQuestion({ answer }: { answer: (isSure: boolean) => void }) {
  const t = useTranslation()
  const keep = () => answer(false)
  const footer = (
    <>
      <Button variant="outline" data-autofocus onClick={keep}>
        {t('Keep editing')}
      </Button>
      <Button variant="destructive" onClick={() => answer(true)}>
        {t('Discard changes')}
      </Button>
    </>
  )
  return (
    <ContractDialog title={t('Discard your changes?')} footer={footer} onDismiss={keep}>
      {t('What you changed since the last save will be lost.')}
    </ContractDialog>
  )
}
