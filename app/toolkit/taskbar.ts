// Windows can keep a program on its taskbar. For a window of this program it would keep the browser alone, which shows
// an error page then: the windows say that they can't be kept.
import { execFile } from 'node:child_process'
import { scriptArgs } from './powershell.ts'

/** Sets a property of each window of a process. The taskbar only heeds it in windows that get their name afterwards. */
const SCRIPT = String.raw`
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;

public static class Taskbar {
  [StructLayout(LayoutKind.Sequential, Pack = 4)]
  struct Key {
    public Guid Set;
    public uint Id;
  }
  [StructLayout(LayoutKind.Explicit, Size = 24)]
  struct Value {
    [FieldOffset(0)] public ushort Type;
    [FieldOffset(8)] public IntPtr Content;
  }
  [ComImport, Guid("886d8eeb-8cf2-4446-8d02-cdba1dbdcf99"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
  interface Properties {
    void GetCount(out uint count);
    void GetAt(uint index, out Key key);
    void GetValue(ref Key key, out Value value);
    void SetValue(ref Key key, ref Value value);
    void Commit();
  }
  delegate bool Visit(IntPtr window, IntPtr data);
  [DllImport("user32.dll")] static extern bool EnumWindows(Visit visit, IntPtr data);
  [DllImport("user32.dll")] static extern bool IsWindowVisible(IntPtr window);
  [DllImport("user32.dll")] static extern uint GetWindowThreadProcessId(IntPtr window, out uint process);
  [DllImport("shell32.dll", PreserveSig = false)]
  static extern void SHGetPropertyStoreForWindow(IntPtr window, ref Guid type, out Properties properties);

  const ushort Boolean = 11;

  static Key KeyOf(uint id) {
    return new Key { Set = new Guid("9f4c2855-9f79-4b39-a8d0-e1d42de1d5f3"), Id = id };
  }

  static void Refuse(IntPtr window) {
    var type = typeof(Properties).GUID;
    Properties properties;
    SHGetPropertyStoreForWindow(window, ref type, out properties);
    Key name = KeyOf(5), prevented = KeyOf(9);
    Value before, found, nothing = new Value(), yes = new Value { Type = Boolean, Content = (IntPtr)0xffff };
    properties.GetValue(ref prevented, out found);
    if (found.Type == Boolean) return;
    properties.GetValue(ref name, out before);
    properties.SetValue(ref name, ref nothing);
    properties.SetValue(ref prevented, ref yes);
    properties.SetValue(ref name, ref before);
  }

  public static void RefuseAll(uint program) {
    EnumWindows((window, data) => {
      uint process;
      GetWindowThreadProcessId(window, out process);
      if (process == program && IsWindowVisible(window)) Refuse(window);
      return true;
    }, IntPtr.Zero);
  }
}
'@
[Taskbar]::RefuseAll($env:WINDOWS_OF)`

/** Milliseconds until windows that open together all stand, and the computer has time for this. */
const LATER = 5000
let timer: NodeJS.Timeout | undefined

/** Keeps people from pinning the windows of a process to the taskbar, where PowerShell may do that. */
export function preventPinning(process: number | undefined): void {
  const env = { ...globalThis.process.env, WINDOWS_OF: String(process) }
  clearTimeout(timer)
  timer = setTimeout(() => execFile('powershell.exe', scriptArgs(SCRIPT), { env, windowsHide: true }, () => {}), LATER)
  timer.unref()
}
