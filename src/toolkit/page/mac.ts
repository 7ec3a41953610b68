interface Platform {
  userAgentData?: { platform: string }
}

/** True on a Mac, whose Option key writes characters such as é and passes for Alt. */
export const isMac = /mac/i.test((navigator as Platform).userAgentData?.platform || navigator.platform) && !/iPhone|iPad|iPod/.test(navigator.userAgent)
