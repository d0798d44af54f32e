/** The two editions of the app. Everything that differs between them asks `hostPlatform()`. */
export type HostPlatform = 'darwin' | 'win32'

/**
 * The edition this process runs as: the real system on macOS and Windows. Other systems run the Windows edition,
 * which needs only helper programs; an unpackaged build can be told to play the macOS one.
 */
export function hostPlatform(): HostPlatform {
  return platform
}

/** Works out the edition from the real system, the environment and whether this is a packaged build. */
function resolveHostPlatform(system: string, override: string | undefined, isPackaged: boolean): HostPlatform {
  if (!isPackaged && (override === 'darwin' || override === 'win32')) return override
  return system === 'darwin' ? 'darwin' : 'win32'
}

const platform = resolveHostPlatform(process.platform, process.env.KIROA_HOST_PLATFORM, process.env.BUILD_PACKAGED === 'true')
