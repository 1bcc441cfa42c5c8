/*
 * Supplies the building blocks of the settings tabs, from plain layout up to rows bound to a
 * stored setting. `SettingSwitch` and `SettingSelect` read one setting live, pass it to a layout
 * row and write the new value back under the same name. Since the store is their only state, two
 * rows for the same setting stay in step. `SettingsSwitchRow` can also be used alone for state
 * kept elsewhere.
 */
import type { LucideIcon } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { Switch } from '@/components/ui/Switch'
import { useLive } from '@/lib/live/useLive'
import type { StudioSettings } from '@/realtime/settings/studioSettings'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'

/** A titled card of rows. */
export function SettingsSection({
  icon: Icon,
  title,
  children,
}: {
  /**
   * Taken as `Icon` above, since JSX reads a lower-case tag as an HTML element.
   */
  icon: LucideIcon
  title: string
  children: ReactNode
}) {
  // Padding and dividers go to the direct children of the inner box, so each row must render one
  // root element and needs no spacing of its own.
  return (
    <section className="flex flex-col gap-2.5">
      <h3 className="flex items-center gap-2 text-sm font-semibold">
        <Icon aria-hidden className="size-6 rounded-md bg-primary/15 p-1.25 text-highlight" />
        {title}
      </h3>
      <div className="divide-y rounded-xl border bg-foreground/2 *:px-4 *:py-3">{children}</div>
    </section>
  )
}

interface Wording {
  label: string
  help?: string | undefined
}

/**
 * Only switch rows pass `htmlFor`. In a `SettingsRow` the label isn't tied to the control, which
 * therefore needs an `aria-label` of its own.
 */
function RowLabel({ label, help, htmlFor }: Wording & { htmlFor?: string }) {
  return (
    <div className="min-w-0 flex-1">
      <label htmlFor={htmlFor} className="block text-sm font-medium">
        {label}
      </label>
      {help && <p className="mt-0.5 text-xs text-pretty text-muted-foreground">{help}</p>}
    </div>
  )
}

/** A label with a wide control at its end; on a phone, under it. */
export function SettingsRow({ children, ...wording }: Wording & { children: ReactNode }) {
  return (
    <div className="flex gap-x-6 gap-y-2 max-sm:flex-col sm:items-center">
      <RowLabel {...wording} />
      <div className="flex min-w-0 items-center gap-3 sm:w-68">{children}</div>
    </div>
  )
}

interface SwitchRowProps extends Wording {
  checked: boolean
  /** Without it the switch cannot be moved. */
  onChange: ((checked: boolean) => void) | undefined
}

export function SettingsSwitchRow({ checked, onChange, ...wording }: SwitchRowProps) {
  // A generated id ties label and switch together, so a press on the label moves the switch too.
  const id = useId()
  return (
    <div className="flex items-center gap-6">
      <RowLabel htmlFor={id} {...wording} />
      <Switch id={id} checked={checked} disabled={!onChange} onCheckedChange={onChange} />
    </div>
  )
}

/**
 * Gives the names of the settings whose type fits `Value`. With boolean, `muteOnJoin` maps to its
 * own name and `audioProfile` to never, which drops out of the union, so a switch can't be bound
 * to a list setting.
 */
type NamesOf<Value> = {
  [Name in keyof StudioSettings]: StudioSettings[Name] extends Value ? Name : never
}[keyof StudioSettings]

/** The switch of one setting. With `forcedOff` it stands off, and that sentence says why. */
export function SettingSwitch({
  name,
  forcedOff,
  label,
  help,
}: Wording & { name: NamesOf<boolean>; forcedOff?: string }) {
  // The stored value is left alone while `forcedOff` applies, so the user's choice comes back when
  // the reason goes.
  const isOn = useLive(studioSettings, (settings) => settings[name])
  const change = (checked: boolean) => updateStudioSettings({ [name]: checked })
  return (
    <SettingsSwitchRow
      label={label}
      help={forcedOff || help}
      checked={isOn && !forcedOff}
      onChange={forcedOff ? undefined : change}
    />
  )
}

/** The list of one setting's values, each with its name. */
export function SettingSelect<Name extends NamesOf<string>>({
  name,
  names,
  ...wording
}: Wording & { name: Name; names: Record<StudioSettings[Name], string> }) {
  // `names` must cover each value of the setting, so a newly added value fails type checking until
  // it has a name. The menu follows the order in which `names` is written.
  const value = useLive(studioSettings, (settings) => settings[name])
  return (
    <SettingsRow {...wording}>
      <Select value={value} onValueChange={(chosen) => updateStudioSettings({ [name]: chosen })}>
        <SelectTrigger aria-label={wording.label}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {Object.entries<string>(names).map(([id, shown]) => (
            <SelectItem key={id} value={id}>
              {shown}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </SettingsRow>
  )
}
