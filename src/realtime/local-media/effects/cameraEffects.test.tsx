/*
 * Runs the real camera effects against a fake camera built from linked nodes. The mocked engine
 * hands out such nodes as processors, so the chain under test pipes and switches them, and
 * showsRoom tells whether the bare capture reaches the output. The shared world object steers the
 * fakes and records the options they receive; it is reset before each case.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  BACKGROUND_FAILED_DARK_MESSAGE,
  BACKGROUND_LOAD_FAILED_MESSAGE,
} from '@/components/backgrounds/backgroundChoice'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { applyCameraEffects, closeCameraEffects } from './cameraEffects'
import { cameraTouchUp, updateCameraTouchUp } from './touchUp'

/**
 * Each call returns a distinct object, since the chain and these cases tell tracks apart by
 * identity.
 */
const newTrack = () => ({ readyState: 'live', enabled: true, stop() {} })

/** A link of the chain. Like some touch-up extensions, each offers an output track of its own. */
class Link {
  enabled = false
  next: Link | null = null
  source: object | null = null
  output: object | null = null
  /**
   * An enabled link turns its source into a new track, a disabled one passes the source on as it
   * is. Either way the result travels on to the end of the chain.
   */
  receive(source: object | null) {
    this.source = source
    this.output = this.enabled && source ? newTrack() : source
    this.next?.receive(this.output)
  }
  pipe(next: Link) {
    this.next = next
    next.receive(this.output)
    return next
  }
  /**
   * The following link keeps what it last received until something is piped into it again.
   */
  unpipe = () => void (this.next = null)
  enable = () => this.#switch(true)
  disable = () => this.#switch(false)
  getProcessedTrack = () => this.output
  setOptions = (options: object) => void world.options.push(options)
  init = () => world.onInit()
  release() {}
  #switch(on: boolean) {
    this.enabled = on
    // Sends the kept source through once more, so the destination already has its new output when
    // onSwitch looks.
    this.receive(this.source)
    world.onSwitch()
  }
}

const world = {
  options: [] as object[],
  playsFrames: true,
  onSwitch: () => {},
  onInit: async () => {},
}

vi.mock('./probeWebGl2', () => ({ probeWebGl2: async () => true, isBackgroundCapableBrowser: () => true }))
vi.mock('@/realtime/media/loadMediaEngine', () => {
  const load = async () => ({ checkCompatibility: () => true, createProcessor: () => new Link() })
  const engine = { loadVirtualBackground: load, loadTouchUp: load, registerExtensions() {} }
  return { loadPageMediaEngine: async () => engine }
})

function openCamera() {
  const capture = newTrack()
  const destination = new Link()
  // The destination is never enabled, so the camera's output is whatever track the last link
  // passes to it.
  const camera = Object.assign(new Link(), {
    _originMediaStreamTrack: capture,
    processorDestination: destination,
    getMediaStreamTrack: () => destination.output,
  })
  camera.receive(capture)
  camera.pipe(destination)
  const track = camera as unknown as LocalVideoTrack
  const apply = async (...request: [Parameters<typeof applyCameraEffects>[1], { beauty: number }?]) => {
    const result = applyCameraEffects(track, ...request)
    // Under fake timers the waits inside a request end only while the clock is advanced, so this
    // comes before the result is awaited.
    await vi.advanceTimersByTimeAsync(20_000)
    return result
  }
  return { track, apply, capture, showsRoom: () => capture.enabled && destination.output === capture }
}

const color = (value: string) => ({ mode: 'color', color: value }) as const

// Every case runs in a hidden page, which plays pictures and calls back for none of them.
beforeEach(() => {
  vi.useFakeTimers()
  Object.assign(world, { options: [], playsFrames: true, onSwitch: () => {}, onInit: async () => {} })
  vi.stubGlobal('MediaStream', class {})
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  // The frame callback never fires, which leaves the frame count, 30 or 0, as the sign of whether
  // pictures flow.
  const video = {
    play: async () => {},
    pause() {},
    requestVideoFrameCallback() {},
    getVideoPlaybackQuality: () => ({ totalVideoFrames: world.playsFrames ? 30 : 0 }),
  }
  vi.spyOn(document, 'createElement').mockImplementation(() => ({ ...video }) as never)
})
afterEach(() => void vi.useRealTimers())

test('a background starts in a hidden page, and a burst of choices ends in the last', async () => {
  const { track, apply, showsRoom } = openCamera()
  // Neither call is awaited, so blue is requested before their work begins. Both find themselves
  // overtaken, set no options and answer with the result of blue.
  const overtaken = ['red', 'green'].map((name) => applyCameraEffects(track, color(name)))
  expect([await apply(color('blue')), ...(await Promise.all(overtaken))]).toEqual(
    Array.from({ length: 3 }, () => ({ warning: '' })),
  )
  expect([world.options, showsRoom()]).toEqual([[{ type: 'color', color: 'blue' }], false])
})

test('touch-up comes, goes and comes again under a background, and the room never shows', async () => {
  const { apply, capture, showsRoom } = openCamera()
  updateCameraTouchUp({ on: true })
  await apply(color('blue'))
  const glimpses: boolean[] = []
  world.onSwitch = () => void glimpses.push(showsRoom())
  // The first 50 meets a chain without touch-up, which is rebuilt while the capture is switched
  // off. The 0 and the second 50 merely switch the stage that is now in place.
  for (const beauty of [50, 0, 50]) expect(await apply(color('blue'), { beauty })).toEqual({ warning: '' })
  expect(glimpses).not.toContain(true)
  expect([capture.enabled, cameraTouchUp.get().on]).toEqual([true, true])
})

test('a picture that does not load leaves a plain backdrop', async () => {
  const { apply } = openCamera()
  // Without a url the load fails at once, and the background goes on with the default color.
  expect(await apply({ mode: 'image' })).toEqual({ warning: BACKGROUND_LOAD_FAILED_MESSAGE })
  expect(world.options).toEqual([{ type: 'color', color: '#334155' }])
})

test('a background without pictures leaves the camera dark until None is chosen', async () => {
  const { apply, showsRoom } = openCamera()
  world.playsFrames = false
  expect(await apply(color('blue'))).toMatchObject({ dark: true, warning: BACKGROUND_FAILED_DARK_MESSAGE })
  // The chain is torn down by now and the capture is piped straight to the output, so it is the
  // disabled capture that hides the room.
  expect(showsRoom()).toBe(false)
  // None matches what is applied after the reset, yet the request still runs because the capture
  // is hidden, and it ends by enabling it.
  await apply(null)
  expect(showsRoom()).toBe(true)
})

test('a background whose files never arrive is given up, and None still works', async () => {
  const { track, apply, showsRoom } = openCamera()
  // This start never settles, so it takes the 30 second limit on starting a background to end the
  // request.
  world.onInit = () => new Promise(() => {})
  const onAnswer = vi.fn<(result: object) => void>()
  void applyCameraEffects(track, color('blue')).then(onAnswer)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(onAnswer).toHaveBeenCalledWith(expect.objectContaining({ dark: true }))
  await apply(null)
  expect(showsRoom()).toBe(true)
})

test('closing the camera ends the request under way', async () => {
  const { track } = openCamera()
  world.playsFrames = false
  const request = applyCameraEffects(track, color('blue'))
  // Long enough for the request to get under way, yet short of its time limits, so closing is what
  // ends it.
  await vi.advanceTimersByTimeAsync(100)
  closeCameraEffects(track)
  await expect(request).rejects.toThrow('Camera closed')
})
