import { BUILD_ENV } from '../settings/buildEnv'

export const LEGAL_LINKS = {
  privacyPolicy: BUILD_ENV.PRIVACY_POLICY_URL ?? '',
  termsOfService: BUILD_ENV.TERMS_OF_SERVICE_URL ?? '',
} as const
