import { loadAsync, type FontSource } from 'expo-font';

/** Loads fonts by the names that styles use. If one fails, the system's font takes its place. */
export async function loadFonts(fonts: Record<string, FontSource>): Promise<void> {
  await Promise.allSettled(Object.entries(fonts).map(([name, source]) => loadAsync(name, source)));
}
