import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import type { OwnRooms } from './useOwnRooms'

/** Where a host who came without a room picks one of their own. */
export default function OwnRoomField({ own }: { own: OwnRooms }) {
  const t = useTranslation()
  const { rooms, picked, isLoading, error } = own
  if (error && rooms.length === 0) {
    const retry = (
      <Button type="button" variant="outline" size="sm" onClick={own.reload}>
        {t('Try again')}
      </Button>
    )
    return (
      <Alert action={retry}>
        {translateErrorMessage(t, error.message) || t('Your rooms could not load.')}
      </Alert>
    )
  }
  if (!isLoading && rooms.length === 0)
    return (
      <Alert severity="info" title={t('You have no room yet')}>
        <a className="focus-ring rounded-sm underline underline-offset-4" href={createPageUrl('Dashboard')}>
          {t('Create one on your dashboard')}
        </a>
      </Alert>
    )
  return (
    <Field label={t('Room')}>
      {(field) => (
        <Select value={picked?.id ?? ''} onValueChange={own.pick} disabled={isLoading}>
          <SelectTrigger {...field} className="h-11">
            <SelectValue placeholder={t('Loading your rooms…')} />
          </SelectTrigger>
          <SelectContent>
            {rooms.map(({ id, name }) => (
              <SelectItem key={id} value={id}>
                {name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      )}
    </Field>
  )
}
