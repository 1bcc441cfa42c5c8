/*
 * Draws a labelled on/off switch. `onChange` is declared without a value, so the caller works out
 * from its own state what a press means.
 */
import { Switch } from '@/components/ui/Switch'

interface LabSwitchProps {
  label: string
  isOn: boolean
  isPossible?: boolean
  onChange: () => void
}

export const LabSwitch = ({ label, isOn, isPossible = true, onChange }: LabSwitchProps) => (
  <label className="flex min-h-9 items-center justify-between gap-4 text-sm pointer-coarse:min-h-11">
    {label}
    <Switch checked={isOn} disabled={!isPossible} onCheckedChange={onChange} />
  </label>
)
