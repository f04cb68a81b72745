// Names of files that run when they are opened. Workbooks come from anywhere: neither a link nor a file inside one may
// start a program unasked. Window and host share the list.

/** Extensions of what some system runs: programs, scripts, installers, disks, shortcuts, settings. */
const RUNNABLE = new Set(
  `accde action ade adp app appimage appinstaller application appref-ms appx appxbundle bash bat bin chm cmd com command
  cpl csh deb desktop diagcab dll dmg exe fish gadget hlp hta img inf ins iso isp jar jnlp js jse jsp ksh library-ms lnk
  mda mde mjs msc msi msix msixbundle msp mst msu ocx osx out pif pkg pl ppkg ps1 ps1xml ps2 psc1 psd1 psm1 py pyc pyw
  pyz pyzw rb reg rpm run scf scpt scr sct search-ms settingcontent-ms sh shb shs sys terminal theme themepack tool url
  vb vbe vbs vhd vhdx vsto webloc website workflow ws wsb wsc wsf wsh xbap xll zsh`.split(/\s+/),
)

/** Whether a name or path is that of something that runs. To Windows "a.exe. ." and "a.exe:b" are a.exe, too. */
export function isRunnableName(path: string): boolean {
  const name = path.split(/[\\/]/).at(-1)!
  const extension = /\.([^.:]+?)[\s.]*(?::.*)?$/.exec(name)?.[1]
  return extension !== undefined && RUNNABLE.has(extension.toLowerCase())
}
