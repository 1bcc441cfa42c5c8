import type { Family } from '../../platform'

/** Stands in for the stores of the phone apps. None of them has an app until a test puts one there. */
export const phoneAppsFamily: Family = {
  routes(api, { faults }) {
    api.get('/native-app/store-version', () => ({
      success: true,
      hasNativeVideo: faults.switched('store.nativeVideo') !== null,
    }))
  },
}
