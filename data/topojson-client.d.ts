// What of the package `topojson-client` is used here; it comes without types.
declare module 'topojson-client' {
  export interface Feature {
    id?: string | number
    properties: { [name: string]: unknown } | null
    geometry: { type: string; coordinates: unknown }
  }
  export interface Topology {
    objects: { [name: string]: unknown }
  }
  /** The outlines of an object of an atlas with their points written out. */
  export function feature(atlas: Topology, object: unknown): { features: Feature[] }
}
