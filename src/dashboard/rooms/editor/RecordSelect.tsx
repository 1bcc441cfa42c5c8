import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
  type SelectTriggerProps,
} from '@/components/ui/Select'
import { useTranslation } from '@/lib/language/translate'
import { firstText, type Room } from '../room'

const NONE = 'none'

interface RecordSelectProps extends Omit<SelectTriggerProps, 'value' | 'onChange'> {
  records: readonly Room[]
  /** The chosen record's id; empty for none. */
  value: string
  placeholder: string
  onChange: (id: string) => void
}

/** Chooses one brand kit or preset by its name, or none. */
export function RecordSelect({ records, value, placeholder, onChange, ...trigger }: RecordSelectProps) {
  const t = useTranslation()
  return (
    <Select value={value || NONE} onValueChange={(id) => id && onChange(id === NONE ? '' : id)}>
      <SelectTrigger {...trigger}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        <SelectItem value={NONE}>{t('None')}</SelectItem>
        {records.map((record) => (
          <SelectItem key={firstText(record, 'id', '_id')} value={firstText(record, 'id', '_id')}>
            {firstText(record, 'name')}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
