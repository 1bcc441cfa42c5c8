export interface NativeUpdateBannerProps {
  hidden?: boolean
}

export const NativeUpdateBanner = ({ hidden: _hidden = false }: NativeUpdateBannerProps) => null
