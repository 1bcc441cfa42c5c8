/*
 * Offers the host's rooms in a select, or shows why there is nothing to select. The list, the
 * picked room and the reload all come from the own prop, so this component holds no state and
 * hands each choice back through own.pick.
 */
import { Alert } from '@/components/ui/Alert'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Field } from '@/components/ui/Field'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import type { OwnRooms } from './useOwnRooms'

/** Where a host who came without a room picks one of their own. */
export default function OwnRoomField({ own }: { own: OwnRooms }) {
  const t = useTranslation()
  const { rooms, picked, isLoading, error } = own
  // Comes before the test for an empty list, because a failed first load also leaves no rooms and
  // would read as having none. When a later reload fails, the rooms already loaded stay on offer.
  if (error && rooms.length === 0) {
    return (
      <ReadFailure
        message={translateErrorMessage(t, error.message) || t('Your rooms could not load.')}
        onRetry={own.reload}
      />
    )
  }
  // The list counts as empty only once the load has ended; until then the disabled select below
  // shows its placeholder.
  if (!isLoading && rooms.length === 0)
    return (
      <Alert severity="info" title={t('You have no room to open')}>
        <a
          className="focus-ring rounded-sm underline underline-offset-4"
          href={`${createPageUrl('Dashboard')}?tab=rooms`}
        >
          {t('Go to Rooms')}
        </a>
      </Alert>
    )
  return (
    <Field label={t('Room')}>
      {(field) => (
        <ChoiceSelect
          {...field}
          className="h-11"
          disabled={isLoading}
          placeholder={t('Loading your rooms…')}
          value={picked?.id ?? ''}
          choices={rooms.map(({ id, name }) => [id, name])}
          onChange={own.pick}
        />
      )}
    </Field>
  )
}
