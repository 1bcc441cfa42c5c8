/*
 * Checks how an upload ends when it stalls or gets an answer that names no stored file. A fake
 * request replaces XMLHttpRequest, and fake timers let minutes pass at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { uploadChatAttachment } from './uploadChatAttachment'

class FakeRequest extends EventTarget {
  static last: FakeRequest
  readonly upload = new EventTarget()
  readonly abort = vi.fn()
  open() {}
  setRequestHeader() {}
  send() {
    // Lets a test reach the request that the upload made internally.
    FakeRequest.last = this
  }
  answers(status: number, response: object) {
    Object.assign(this, { status, response })
    // Same order as a real request: load settles the promise, then loadend stops the timer.
    for (const name of ['load', 'loadend']) this.dispatchEvent(new Event(name))
  }
}

const upload = () =>
  uploadChatAttachment(new File(['abc'], 'plan.pdf'), { meetingId: 'm', participantId: 'p' })

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('XMLHttpRequest', FakeRequest)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('lets a slow upload run as long as it moves, and gives up on one that stands still', async () => {
  const uploaded = upload()
  // Five steps of 59 seconds make 295 in all, far beyond the 60-second limit, but each progress
  // event starts the wait again.
  for (let step = 0; step < 5; step++) {
    vi.advanceTimersByTime(59_000)
    FakeRequest.last.upload.dispatchEvent(new Event('progress'))
  }
  expect(FakeRequest.last.abort).not.toHaveBeenCalled()
  vi.advanceTimersByTime(60_000)
  await expect(uploaded).rejects.toThrow('The upload stopped responding.')
  expect(FakeRequest.last.abort).toHaveBeenCalledOnce()
})

it.each([
  [413, { message: 'Too large' }, 'Too large'],
  [200, { success: false, url: '/files/a.pdf' }, 'Upload failed'],
  [200, {}, 'Upload failed'],
])('takes no answer of %i %j for a stored file', async (status, answer, sentence) => {
  const uploaded = upload()
  FakeRequest.last.answers(status, answer)
  await expect(uploaded).rejects.toThrow(sentence)
  // A timer left here would mean the stall watch outlived its request.
  expect(vi.getTimerCount()).toBe(0)
})
