/*
 * Sets up the thermal governor and the call diagnostics once per engine, then attaches them to
 * each client's binding. Either can be switched off with a build setting of `0`, and the governor
 * also depends on the device.
 */
import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import type { ClientBinding, Engine } from '../core/Engine'
import { createMobileDiagnostics } from '../diagnostics/health/createMobileDiagnostics'
import { nativeAudioRouteChanges } from '../interruptions/followAudioInterruptions'
import { ThermalGovernor } from './ThermalGovernor'
import { watchNativeThermalAndAudioRoute } from './thermalSources'

/** What only phones and tablets need. Call the returned function with each client's binding. */
export function createPhoneCare(engine: Engine): (binding: ClientBinding) => void {
  const governor =
    BUILD_ENV.THERMAL_GOVERNOR !== '0' && isPhoneThermalGovernorEnabled() ? new ThermalGovernor(engine) : null
  const diagnose = BUILD_ENV.MOBILE_CALL_DIAGNOSTICS === '0' ? null : createMobileDiagnostics(engine)
  return (binding) => {
    // Audio route changes are passed on even if governor and diagnostics are both off.
    watchNativeThermalAndAudioRoute({ onAudioRouteChanged: nativeAudioRouteChanges.emit }, binding.signal)
    governor?.follow(binding)
    diagnose?.(binding)
  }
}
