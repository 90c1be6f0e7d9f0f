/** Checks again while a keyboard and the views around it still move. */
export function laterChecks() {
  let stops: (() => void)[] = [];
  return {
    atNextFrame(check: () => void): void {
      const frame = requestAnimationFrame(check);
      stops.push(() => cancelAnimationFrame(frame));
    },
    after(times: number[], check: () => void): void {
      const timers = times.map((ms) => setTimeout(check, ms));
      stops.push(() => timers.forEach(clearTimeout));
    },
    cancel(): void {
      for (const stop of stops) stop();
      stops = [];
    },
  };
}
