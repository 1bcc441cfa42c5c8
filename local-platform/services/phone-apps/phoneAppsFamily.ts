import type { Family } from '../../platform'

/** Replaces the phones' app stores. They are empty until a test adds an app. */
export const phoneAppsFamily: Family = {
  routes(api, { faults }) {
    api.get('/native-app/store-version', () => ({
      success: true,
      hasNativeVideo: faults.switched('store.nativeVideo') !== null,
    }))
  },
}
