/**
 * Says that a user's file is broken. Only code that has read the file throws this. All other
 * failures may be temporary.
 */
export class BadFile extends Error {}

/**
 * Reads a file with a library that can throw any error. The error counts as the file's fault,
 * unless the machine lacked memory, space or open files.
 */
export async function readingFile<T>(read: () => Promise<T>): Promise<T> {
  try {
    return await read()
  } catch (error) {
    if (error instanceof BadFile || isOfMachine(error)) throw error
    throw new BadFile(error instanceof Error ? error.message : String(error), { cause: error })
  }
}

/** Too many open files, a full disk, no memory left. */
const isOfMachine = (error: unknown) =>
  error instanceof Error &&
  (('code' in error && /^E[A-Z]+$/.test(String(error.code))) || /allocation failed/i.test(error.message))
