import type { Family } from '../platform'

export const humanCheckFamily: Family = {
  routes(api) {
    // The human check is off while no site key is answered.
    api.get('/auth/turnstile', () => ({ success: true }))
  },
}
