export interface MfaGraceBannerProps {
  hidden?: boolean
}

export const MfaGraceBanner = ({ hidden: _hidden = false }: MfaGraceBannerProps) => null
