import type { Platform } from '../../platform'

/** A service that may ask people for access to their account. */
export interface OauthClient {
  clientId: string
  name: string
  /** The only addresses that a code is ever sent to. */
  redirectUris: readonly string[]
}

export const AUTOMATION_PATH = '/api/outside/automation'

/** The registered services. Here it is only the local automation service. */
const clientsOf = ({ origin }: Pick<Platform, 'origin'>): readonly OauthClient[] => [
  {
    clientId: 'halvo-automation',
    name: 'Automation',
    redirectUris: [`${origin}${AUTOMATION_PATH}/connected`],
  },
]

export const findClient = (platform: Pick<Platform, 'origin'>, clientId: string) =>
  clientsOf(platform).find((client) => client.clientId === clientId) ?? null

/** Derived from this installation's secret, so it needn't be stored. */
export const clientSecretOf = ({ seals }: Pick<Platform, 'seals'>, clientId: string) =>
  seals.seal('oauth-client-secret', { clientId })

export const isClientSecret = ({ seals }: Pick<Platform, 'seals'>, clientId: string, secret: string) =>
  seals.open<{ clientId: string }>('oauth-client-secret', secret)?.clientId === clientId
