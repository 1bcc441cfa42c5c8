import { firstText } from '@protocol/fields'
import { ChoiceSelect, type ChoiceSelectProps } from '@/components/ui/ChoiceSelect'
import { useTranslation } from '@/lib/language/translate'
import type { Room } from '../room'

interface RecordSelectProps extends Omit<ChoiceSelectProps<string>, 'choices'> {
  records: readonly Room[]
}

/** Chooses the id of one brand kit or preset by its name, or none. */
export function RecordSelect({ records, ...select }: RecordSelectProps) {
  const t = useTranslation()
  const named = records.map((record) => [firstText(record, 'id', '_id'), firstText(record, 'name')] as const)
  return <ChoiceSelect {...select} choices={[['', t('None')], ...named]} />
}
