/*
 * What the media client measures, read at any moment. Loss rates are fractions of 1: whoever shows percent
 * multiplies by 100. Bitrates are bits per second, delays milliseconds, freeze and total times seconds.
 */

export interface ConnectionStatistics {
  RTT: number
  SendBitrate: number
  RecvBitrate: number
}

export interface LocalAudioStatistics {
  codecType?: string
  /** 0 is silence. */
  sendVolumeLevel: number
  sendBitrate: number
  currentPacketLossRate: number
}

export interface LocalVideoStatistics {
  codecType?: string
  captureFrameRate?: number
  captureResolutionWidth: number
  captureResolutionHeight: number
  sendFrameRate?: number
  sendResolutionWidth: number
  sendResolutionHeight: number
  sendBitrate: number
  targetSendBitrate: number
  encodeDelay?: number
  currentPacketLossRate: number
}

export interface RemoteAudioStatistics {
  /** Grows as long as sound arrives, also while the speaker is quiet. */
  receiveBytes: number
  receiveLevel: number
  receiveBitrate: number
  packetLossRate: number
  currentPacketLossRate: number
  freezeRate: number
  totalFreezeTime: number
  totalDuration: number
}

export interface RemoteVideoStatistics {
  receiveFrameRate?: number
  decodeFrameRate?: number
  receiveBitrate: number
  receiveBytes: number
  receiveResolutionWidth: number
  receiveResolutionHeight: number
  packetLossRate: number
  currentPacketLossRate: number
  freezeRate: number
  totalFreezeTime: number
  totalDuration: number
}

/** 0 unknown, 1 excellent to 5 very bad, 6 down. */
export type QualityGrade = 0 | 1 | 2 | 3 | 4 | 5 | 6

export interface NetworkQuality {
  uplinkNetworkQuality: QualityGrade
  downlinkNetworkQuality: QualityGrade
}
