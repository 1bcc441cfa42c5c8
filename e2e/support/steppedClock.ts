/**
 * Runs in the page, before its scripts. Replaces its clock: time, timers and animations only move
 * when a test steps them.
 */
export function installSteppedClock() {
  // Kept so that the Date subclass below extends the browser's own class and passes explicit
  // arguments on to it.
  const RealDate = Date
  const real = {
    realDateNow: Date.now,
    realSetTimeout: setTimeout.bind(window),
    realRaf: requestAnimationFrame.bind(window),
  }
  const timers = new Map<number, { at: number; run: () => void; every?: number }>()
  const frames = new Map<number, FrameRequestCallback>()
  const births = new WeakMap<Animation, number>()
  // Simulated milliseconds since the start or the last reset, the wall time at which they were 0,
  // and one id counter that timers and frames share, so their ids don't collide.
  let [now, epoch, lastId] = [0, Date.now(), 0]

  const addTimer = (run: () => void, ms = 0, every?: number) => {
    timers.set(++lastId, { at: now + ms, run, every })
    return lastId
  }
  // Undefined when nothing waits. The sort is stable and a Map keeps insertion order, so timers
  // due at the same time run in the order they were added.
  const nextTimer = () => [...timers].toSorted(([, one], [, other]) => one.at - other.at)[0]
  const endOf = (animation: Animation) => Number(animation.effect?.getComputedTiming().endTime)

  performance.now = () => now
  Object.assign(window, {
    Date: class extends RealDate {
      constructor(...given: [number] | []) {
        super(...((given.length > 0 ? given : [epoch + now]) as [number]))
      }
      static override now = () => epoch + now
    },
    setTimeout: (run: () => void, ms?: number) => addTimer(run, ms),
    setInterval: (run: () => void, ms = 1) => addTimer(run, ms, ms),
    clearTimeout: (id: number) => timers.delete(id),
    clearInterval: (id: number) => timers.delete(id),
    requestAnimationFrame: (run: FrameRequestCallback) => frames.set(++lastId, run) && lastId,
    cancelAnimationFrame: (id: number) => frames.delete(id),
    __vclock: {
      ...real,
      now: () => now,
      reset(wallClock: number) {
        ;[now, epoch] = [0, wallClock]
        timers.clear()
      },
      // Moves the wall time but leaves timers alone: with now at 500, setEpoch(10000) makes the
      // epoch 9500, and Date.now() answers 10000.
      setEpoch: (wallClock: number) => (epoch = wallClock - now),
      nextTimeoutAt: () => nextTimer()?.[1].at,
      advanceTo(time: number) {
        // Looks up the next timer afresh in each round, because a callback may add or clear
        // timers. One added during the run still runs in this call if it is due by then.
        for (let next = nextTimer(); next && next[1].at <= time; next = nextTimer()) {
          const [id, timer] = next
          now = Math.max(now, timer.at)
          // Counts from the due time, so a step from 0 to 350 runs a 100 ms interval at 100, 200
          // and 300. Rescheduling before the run lets the callback clear its own interval.
          if (timer.every) timer.at += timer.every
          else timers.delete(id)
          timer.run()
        }
        now = time
      },
      frame() {
        const due = [...frames.values()]
        // Emptied before the callbacks run, so a frame requested by one of them waits for the next
        // call.
        frames.clear()
        for (const run of due) run(now)
      },
      hasPendingAnimationFrames: () => frames.size > 0,
      syncAnimations() {
        for (const animation of document.getAnimations()) {
          if (!births.has(animation)) births.set(animation, now)
          const age = now - births.get(animation)!
          // An endless animation has the end time Infinity and stays in the other branch; finish()
          // would throw for it.
          if (age >= endOf(animation)) animation.finish()
          else {
            animation.pause()
            animation.currentTime = age
          }
        }
      },
      // The sync above pauses what has not reached its end, so "paused" here means still in
      // progress.
      hasRunningAnimations: () => document.getAnimations().some(({ playState }) => playState === 'paused'),
    },
  })
}
