import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

const bringIntoView = (row: HTMLElement | null) => {
  row?.scrollIntoView({ block: 'nearest' })
}

/** What went wrong with a background, and a way to try again where there is one. */
export function BackgroundProblem({ message, retry }: { message: string; retry?: (() => void) | undefined }) {
  const t = useTranslation()
  const action = retry && (
    <Button type="button" variant="outline" size="sm" onClick={retry}>
      {t('Try again')}
    </Button>
  )
  return (
    <Alert ref={bringIntoView} severity="warning" action={action}>
      {t(message)}
    </Alert>
  )
}
