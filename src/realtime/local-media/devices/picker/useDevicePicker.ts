import { useEffect, useState } from 'react'
import { DevicePicker, type DevicePickerOptions } from './DevicePicker'

/** A device picker that lives as long as the component. */
export function useDevicePicker(options: DevicePickerOptions): DevicePicker {
  const [picker] = useState(() => new DevicePicker(options))
  useEffect(() => picker.setOptions(options))
  useEffect(() => picker.start(), [picker])
  return picker
}
