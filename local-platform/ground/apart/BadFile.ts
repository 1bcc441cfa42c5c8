/** Says that somebody's file is at fault. Only code that has read the file throws it: any other failure may pass. */
export class BadFile extends Error {}

/**
 * Reads a file with a library that throws whatever it likes: what it throws is the file's fault, unless the machine
 * could not give what the reading needed.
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
