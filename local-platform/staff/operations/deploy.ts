import { readFileSync } from 'node:fs'
import { hostname } from 'node:os'
import type { Deploy } from '@protocol/staffOperations'

/** A file of the checkout's own records; empty where the sources came without them. */
function readCheckout(name: string): string {
  try {
    return readFileSync(new URL(`../../../.git/${name}`, import.meta.url), 'utf8').trim()
  } catch {
    return ''
  }
}

function readCommit(): Pick<Deploy, 'sha' | 'branch'> {
  const head = readCheckout('HEAD')
  const branch = /^ref: refs\/heads\/(.+)$/.exec(head)?.[1]
  const ref = `refs/heads/${branch}`
  const packed = () =>
    readCheckout('packed-refs')
      .split('\n')
      .find((line) => line.endsWith(` ${ref}`))
  const line = branch ? readCheckout(ref) || packed() : head
  return { sha: /^[0-9a-f]{40,}/.exec(line ?? '')?.[0], branch }
}

/** The commit and environment of this process. */
export const RUNNING_DEPLOY: Deploy = { ...readCommit(), environment: 'local', replicaId: hostname() }
