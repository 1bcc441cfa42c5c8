import WebGl2Worker from './webGl2.worker?worker'

const WEBGL2_PROBE_TIMEOUT_MS = 5000

let probe: Promise<boolean | null> | null = null

function askWorker(): Promise<boolean | null> {
  return new Promise((resolve) => {
    const worker = new WebGl2Worker()
    const settle = (answer: boolean | null) => {
      clearTimeout(timer)
      worker.terminate()
      resolve(answer)
    }
    const timer = setTimeout(settle, WEBGL2_PROBE_TIMEOUT_MS, null)
    worker.onmessage = ({ data }) => settle(data === true)
    worker.onerror = () => settle(null)
  })
}

/** Whether this browser has graphics acceleration. A probe without an answer assumes so, and is made again later. */
export async function probeWebGl2(): Promise<boolean> {
  probe ??= askWorker().catch(() => null)
  const answer = await probe
  if (answer === null) probe = null
  return answer ?? true
}

const OTHER_BROWSERS =
  /AOLShield\/|Edge\/|EdgiOS\/|YaBrowser\/|KAKAOTALK |SamsungBrowser\/|\bSilk\/|BeakerBrowser\/|MiuiBrowser\/[\d.]+$/

/** Chrome and Edge from 94 on: there, missing graphics is the only reason why backgrounds would not run. */
export function isBackgroundCapableBrowser(userAgent = navigator.userAgent): boolean {
  if (OTHER_BROWSERS.test(userAgent)) return false
  const chrome = userAgent.includes('wv)')
    ? null
    : /Chrom(?:e|ium)\/(?!.*OPR)(\d+)[\d.]*(?:\s|$)/.exec(userAgent)
  const [, major] = /EdgA?\/(\d+)/.exec(userAgent) ?? chrome ?? []
  return Number(major) >= 94
}
