/*
 * Holds the latest raw numbers and turns them into the statistics objects callers expect, at the
 * moment they are asked for. Missing numbers are filled in on reading, so the stored objects may
 * start empty.
 */
import type { LocalVideoStatistics, RemoteVideoStatistics } from '@/realtime/media/statistics'
import type { NativeEvents, NativeVideoStats } from '../bridge/nativeEvents'

/**
 * Loss comes as a percentage and leaves as a fraction: 5 becomes 0.05.
 */
const PERCENT = 100

/** The engine's latest measurements, in the units of the media boundary. What it does not measure is 0. */
export class NativeStatistics {
  connection: NativeEvents['rtcStats'] = {}
  localVideo: NativeVideoStats = {}
  readonly remoteVideo = new Map<number, NativeVideoStats>()

  /**
   * An arrow function, like the other two getters, because the client copies them and calls them
   * without this object.
   */
  getRTCStats = () => {
    const { rtt = 0, sendKbps = 0, receiveKbps = 0 } = this.connection
    // Kilobits become bits: 250 is given as 250000.
    return { RTT: rtt, SendBitrate: sendKbps * 1000, RecvBitrate: receiveKbps * 1000 }
  }

  getLocalVideoStats = (): LocalVideoStatistics => {
    // captureFps has no default, so it stays undefined when it was not measured.
    const { width = 0, height = 0, fps = 0, kbps = 0, captureFps } = this.localVideo
    return {
      codecType: 'H264',
      captureFrameRate: captureFps,
      captureResolutionWidth: width,
      captureResolutionHeight: height,
      sendFrameRate: fps,
      sendResolutionWidth: width,
      sendResolutionHeight: height,
      sendBitrate: kbps * 1000,
      targetSendBitrate: 0,
      currentPacketLossRate: 0,
    }
  }

  /**
   * The uids become text keys here.
   */
  getRemoteVideoStats = (): Record<string, RemoteVideoStatistics> =>
    Object.fromEntries([...this.remoteVideo].map(([uid, stats]) => [uid, describeReceived(stats)]))
}

const describeReceived = ({ width = 0, height = 0, fps = 0, kbps = 0, loss = 0 }: NativeVideoStats) => ({
  receiveFrameRate: fps,
  receiveBitrate: kbps * 1000,
  receiveBytes: 0,
  receiveResolutionWidth: width,
  receiveResolutionHeight: height,
  packetLossRate: loss / PERCENT,
  currentPacketLossRate: loss / PERCENT,
  freezeRate: 0,
  totalFreezeTime: 0,
  totalDuration: 0,
})
