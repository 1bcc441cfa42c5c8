import type { PlatformProcess } from './platform'

interface Message {
  to: string
  text: string
}

/** The newest mail or text message for somebody, once it has arrived; `part` names words that it holds. */
export async function readMessage(platform: PlatformProcess, to: string, part = ''): Promise<string> {
  for (let attempt = 0; attempt < 300; attempt += 1) {
    const messages = await platform.call<Message[]>('GET', '/local/outbox')
    const message = messages.find((candidate) => candidate.to === to && candidate.text.includes(part))
    if (message) return message.text
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  throw new Error(`Nothing arrived for ${to}.`)
}

/** The address in a message that holds this text. */
export const linkIn = (message: string, part: string): string =>
  message.split(/\s+/).find((word) => word.startsWith('http') && word.includes(part)) ?? ''

export const codeIn = (message: string): string => /\b\d{6}\b/.exec(message)?.[0] ?? ''
