/*
 * Renders a dropdown of capture or playback devices and reports the picked id through `onChange`;
 * the choice itself stays with the parent. The given list is reduced to real devices, each is
 * given a name, and a "System Default" row goes on top where one applies. The result feeds both
 * the rows and the selected value, so the two cannot disagree.
 */
import type { ReactNode } from 'react'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { isConcreteDevice, type DeviceList } from '../deviceEntries'
import { deviceDisplayName } from '../deviceLabels'
import { canChooseSpeaker, SYSTEM_DEFAULT_OUTPUT } from '../memory/speaker'

const TEXTS = {
  Microphone: { label: text('Microphone'), none: text('No microphone found') },
  Camera: { label: text('Camera'), none: text('No camera found') },
  Speaker: { label: text('Audio output'), none: text('System Default') },
}

export interface DeviceSelectProps {
  noun: keyof typeof TEXTS
  devices: DeviceList
  /** The browser may still find one: an empty list is no answer yet. */
  isLooking?: boolean
  /**
   * Compared with the option ids as is. An id that no option carries shows the placeholder instead
   * of a selection.
   */
  value: string
  onChange: (deviceId: string) => void
  /** Stands before the name. */
  icon?: ReactNode
  disabled?: boolean
  className?: string
}

/** A list of microphones, cameras or speakers. The browser's aliases appear as one "System Default". */
export function DeviceSelect({
  noun,
  devices,
  isLooking = false,
  value,
  onChange,
  icon,
  disabled,
  className,
}: DeviceSelectProps) {
  const t = useTranslation()
  const isSpeaker = noun === 'Speaker'
  // Placeholder ids such as `default-camera-0` drop out too, so a list without real ids may leave
  // nothing to pick and disable the control. Where the page cannot choose a speaker, just the
  // default row remains.
  const listed = isSpeaker && !canChooseSpeaker() ? [] : devices.filter(isConcreteDevice)
  const options = listed.map((entry) => ({ id: entry.deviceId, name: deviceDisplayName(entry, noun, t) }))
  // Speakers get this row even from an empty list; other kinds need the browser's `default` alias.
  // `communications` gets no row.
  if (isSpeaker || devices.some(({ deviceId }) => deviceId === 'default'))
    options.unshift({ id: isSpeaker ? SYSTEM_DEFAULT_OUTPUT : 'default', name: t('System Default') })
  const chosen = options.find(({ id }) => id === value)
  return (
    <Select value={chosen?.id ?? ''} onValueChange={onChange} disabled={disabled || options.length === 0}>
      <SelectTrigger aria-label={t(TEXTS[noun].label)} className={cn('min-w-0', className)}>
        <div className="flex min-w-0 items-center gap-2 [&>span:last-child]:truncate">
          {icon}
          <SelectValue
            placeholder={t(devices.length > 0 || isLooking ? TEXTS[noun].label : TEXTS[noun].none)}
          />
        </div>
      </SelectTrigger>
      <SelectContent>
        {options.map(({ id, name }) => (
          <SelectItem key={id} value={id}>
            {name}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
