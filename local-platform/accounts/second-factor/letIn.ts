import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { answerSignIn, type Entry } from '../users/answerSignIn'
import { refuseClosedAccount } from '../users/closedAccounts'
import type { User } from '../users/users'
import { askForFactor, askToEnroll } from './challenges'
import { factorsOf } from './factors'
import { isDeviceRemembered } from './rememberedDevices'

/** Every door that has checked a password ends here: the person is let in, or asked for the second factor first. */
export function letIn(
  platform: Platform,
  request: FastifyRequest,
  reply: FastifyReply,
  { user, ...entry }: Entry & { user: Stored<User> },
) {
  refuseClosedAccount(platform, user)
  const { redirectTo } = entry
  const onTheWay = redirectTo ? { redirectTo } : {}
  const factors = factorsOf(platform, user.id)
  if (factors && !isDeviceRemembered(platform, request, user)) {
    return { ...askForFactor(platform, user, factors, entry), ...onTheWay }
  }
  if (!factors && isFactorDue(platform, user)) {
    return { ...askToEnroll(platform, user, entry), ...onTheWay }
  }
  return answerSignIn(platform, request, reply, { user, ...entry })
}

/** Whether the time to set up a second factor is over. */
export const isFactorDue = ({ clock }: Pick<Platform, 'clock'>, { secondFactorDueAt }: User) =>
  Boolean(secondFactorDueAt) && Date.parse(secondFactorDueAt ?? '') <= clock.now()
