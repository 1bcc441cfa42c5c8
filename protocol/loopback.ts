const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '::1', '[::1]']

/** Whether a host name is this machine's own, where there is only http. */
export const isLoopbackHost = (host: string | undefined): boolean =>
  LOOPBACK_HOSTS.includes((host ?? '').trim().toLowerCase())
