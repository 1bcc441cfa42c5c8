import type { BuildInfo } from './buildInfo'

export const SNOOZE_MS = 3_600_000

interface NoticeView {
  show: (actions: { onLater: () => void }) => void
  hide: () => void
}

/**
 * Decides when a newer build is offered: once for each build, only while `allow` permits it, and
 * again some time after "Later".
 */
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
      // `view.hide()` ends in this call as well, but only the person's own "Later" may snooze.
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
