import type { Message } from './ground/outbox'
import type { TestPlatform } from './startTestPlatform'

/** Reads what a person would find in their mail or on their phone: the newest message first. */
export async function readMessages(platform: TestPlatform, to: string): Promise<Message[]> {
  const { body } = await platform.call('GET', '/local/outbox')
  return (body as Message[]).filter((message) => message.to === to)
}

export async function readSixDigits(platform: TestPlatform, to: string): Promise<string> {
  const [message] = await readMessages(platform, to)
  return /\b\d{6}\b/.exec(message?.text ?? '')?.[0] ?? ''
}

/** The secret at the end of the newest link that holds this text. */
export async function readLinkToken(platform: TestPlatform, to: string, link: string): Promise<string> {
  const messages = await readMessages(platform, to)
  const words = messages.flatMap(({ text }) => text.split(/\s+/))
  const address = words.find((word) => word.includes(link)) ?? ''
  return /[\w-]+$/.exec(address)?.[0] ?? ''
}
