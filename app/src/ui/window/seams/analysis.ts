// What the ribbon calls of the analysis tools, outlines and add-ins.

export const analysis = {
  toggleAnalyzePane(): void {},
}
