import type { BuildInfo } from './buildInfo'

export const SNOOZE_MS = 3_600_000

interface NoticeView {
  show: (actions: { onLater: () => void }) => void
  hide: () => void
}

/** Decides when a newer build is offered: once for each build, not where it would disturb, and later when asked. */
export function createBuildNotice(view: NoticeView, now: () => number = Date.now) {
  let latest: BuildInfo | null = null
  let mayShow = false
  let shownBuild = ''
  let snoozed = { build: '', until: 0 }

  const hide = () => {
    if (!shownBuild) return
    shownBuild = ''
    view.hide()
  }
  const evaluate = () => {
    if (!mayShow) return hide()
    // Two builds of one revision differ in their time only.
    const build = latest?.builtAt ?? ''
    if (!build || build === shownBuild || (build === snoozed.build && now() < snoozed.until)) return
    shownBuild = build
    const onLater = () => {
      // A notice that was hidden here reports its end as well; nobody asked for a pause then.
      if (shownBuild !== build) return
      snoozed = { build, until: now() + SNOOZE_MS }
      hide()
    }
    view.show({ onLater })
  }
  return {
    offer: (build: BuildInfo) => {
      latest = build
      evaluate()
    },
    allow: (isAllowed: boolean) => {
      mayShow = isAllowed
      evaluate()
    },
  }
}
