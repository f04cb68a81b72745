// Pictures of the windows of other programs. Only Windows gives them to any program without asking.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { scriptArgs } from '../toolkit/index.ts'

export interface OpenWindow {
  id: string
  title: string
  /** PNG in base64, made to fit into 1600 × 1000 pixels. */
  png: string
}

/** A window that hangs keeps its picture back. */
const LIMIT = 15_000
const MAX_OUTPUT = 512 * 1024 * 1024

/** Prints a line for each window that can be seen: id, title and picture, the latter two in base64. */
const SCRIPT = String.raw`
$ProgressPreference = 'SilentlyContinue'
Add-Type -ReferencedAssemblies System.Drawing -TypeDefinition @'
using System;
using System.Drawing;
using System.Drawing.Imaging;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;

public static class OpenWindows {
  [StructLayout(LayoutKind.Sequential)] struct Box { public int Left, Top, Right, Bottom; }
  delegate bool Visit(IntPtr window, IntPtr data);
  [DllImport("user32.dll")] static extern bool SetProcessDPIAware();
  [DllImport("user32.dll")] static extern bool EnumWindows(Visit visit, IntPtr data);
  [DllImport("user32.dll")] static extern bool IsWindowVisible(IntPtr window);
  [DllImport("user32.dll")] static extern bool IsIconic(IntPtr window);
  [DllImport("user32.dll")] static extern IntPtr GetShellWindow();
  [DllImport("user32.dll", CharSet = CharSet.Unicode)]
  static extern int GetWindowText(IntPtr window, StringBuilder text, int size);
  [DllImport("user32.dll")] static extern bool GetWindowRect(IntPtr window, out Box box);
  [DllImport("user32.dll")] static extern bool PrintWindow(IntPtr window, IntPtr target, uint flags);
  [DllImport("dwmapi.dll")] static extern int DwmGetWindowAttribute(IntPtr window, int name, out int value, int size);

  static bool CanBeSeen(IntPtr window) {
    int cloaked;
    if (!IsWindowVisible(window) || IsIconic(window) || window == GetShellWindow()) return false;
    return DwmGetWindowAttribute(window, 14, out cloaked, 4) != 0 || cloaked == 0;
  }

  static string Picture(IntPtr window) {
    Box box;
    if (!GetWindowRect(window, out box) || box.Right <= box.Left || box.Bottom <= box.Top) return "";
    using (var whole = new Bitmap(box.Right - box.Left, box.Bottom - box.Top)) {
      using (var graphics = Graphics.FromImage(whole)) {
        var target = graphics.GetHdc();
        var drawn = PrintWindow(window, target, 2);
        graphics.ReleaseHdc(target);
        if (!drawn) return "";
      }
      var scale = Math.Min(1, Math.Min(1600.0 / whole.Width, 1000.0 / whole.Height));
      var size = new Size(Math.Max(1, (int)(whole.Width * scale)), Math.Max(1, (int)(whole.Height * scale)));
      using (var small = new Bitmap(whole, size))
      using (var png = new MemoryStream()) {
        small.Save(png, ImageFormat.Png);
        return Convert.ToBase64String(png.ToArray());
      }
    }
  }

  public static void Print() {
    SetProcessDPIAware();
    EnumWindows((window, data) => {
      var title = new StringBuilder(512);
      if (!CanBeSeen(window) || GetWindowText(window, title, title.Capacity) == 0) return true;
      var name = Convert.ToBase64String(Encoding.UTF8.GetBytes(title.ToString()));
      Console.WriteLine(window + "\t" + name + "\t" + Picture(window));
      return true;
    }, IntPtr.Zero);
  }
}
'@
[OpenWindows]::Print()`

/** The windows on the screen, the program's own among them; none on systems that keep them to themselves. */
export async function openWindows(platform: string): Promise<OpenWindow[]> {
  if (platform !== 'win32') return []
  const options = { windowsHide: true, timeout: LIMIT, maxBuffer: MAX_OUTPUT }
  const { stdout } = await promisify(execFile)('powershell.exe', scriptArgs(SCRIPT), options)
  const lines = stdout.split(/\r?\n/).map(line => line.split('\t'))
  return lines.flatMap(([id, title = '', png]) =>
    id && png ? [{ id, title: Buffer.from(title, 'base64').toString(), png }] : [],
  )
}
