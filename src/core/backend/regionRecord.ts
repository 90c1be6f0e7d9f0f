import { z } from 'zod';
import { REGIONS, type RegionConfig } from './state';

/** A backend project, as the resolver returns it and the device stores it. */
export const RegionRecord: z.ZodType<RegionConfig> = z.object({
  region: z.enum(REGIONS),
  url: z.url({ protocol: /^https?$/ }),
  anonKey: z.string().min(1),
});
