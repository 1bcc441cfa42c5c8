/*
 * Signs in seeded people and asks the platform's API on their behalf, so that screens can build
 * their addresses from record ids and mailed links. Requests take their token from one cache of
 * sign-ins, and the id lookups build on those requests. Links come from the outbox instead and
 * need no token.
 */
import { linkIn, readMessage } from '../outbox'
import type { PlatformProcess } from '../platform'

/** Looks up what addresses of seeded records need. */
export class Finder {
  readonly platform: PlatformProcess
  readonly #tokens = new Map<string, Promise<string>>()

  constructor(platform: PlatformProcess) {
    this.platform = platform
  }

  tokenOf(name = 'host'): Promise<string> {
    const token =
      this.#tokens.get(name) ?? this.platform.signIn(`${name}@example.com`).then((answer) => answer.token)
    // Stores the promise, not its result, so that overlapping requests for one person share a
    // single sign-in.
    this.#tokens.set(name, token)
    return token
  }

  async get<Answer>(path: string, name?: string): Promise<Answer> {
    return this.platform.call<Answer>('GET', `/api${path}`, undefined, await this.tokenOf(name))
  }

  async send<Answer>(path: string, body: object, name?: string): Promise<Answer> {
    return this.platform.call<Answer>('POST', `/api${path}`, body, await this.tokenOf(name))
  }

  /** The id of one of the demo host's records. */
  async idOf(kind: string, field: string, value: string): Promise<string> {
    // Takes the first match when several records share the value.
    const [record] = await this.get<{ id: string }[]>(
      `/entities/${kind}?${field}=${encodeURIComponent(value)}`,
    )
    if (!record) throw new Error(`The seed has no ${kind} with the ${field} "${value}".`)
    return record.id
  }

  sessionId = (title: string): Promise<string> => this.idOf('scheduled-meeting', 'title', title)

  /** The path of a link in the newest mail to somebody. */
  async linkFor(email: string, part: string): Promise<string> {
    const link = linkIn(await readMessage(this.platform, email), part)
    if (!link) throw new Error(`No mail to ${email} holds a link with "${part}".`)
    // Leaves a path without the origin, the same form as the fixed addresses of screens.
    return link.replace(this.platform.origin, '')
  }
}
