/*
 * Widens the check on Simple sample variations to admit the 'A cappella' format for Lyria models.
 */
import { ADVANCED_FIELDS_ARE_EMPTY, IS_LYRIA_MODEL, replaceCheck } from "./fragments";
import type { Migration } from "./migration";

/**
 * Advanced rows pass at once. Format and arrangement are compared together, so 'A cappella' with
 * 'accompanied' fails.
 */
const SIMPLE_SHAPE = `
  generation_mode = 'advanced' OR (
    (
      (generation_type, format) IN (('music', 'Band'), ('instrument', 'Solo'))
      OR ((generation_type, format, vocal_arrangement) = ('music', 'A cappella', 'a-cappella')
          AND ${IS_LYRIA_MODEL})
    )
    AND ${ADVANCED_FIELDS_ARE_EMPTY}
  )`;

export const lyriaSimpleSampleShape: Migration = {
  id: "024_lyria_simple_sample_shape",
  description: "Allow the effective a cappella format in Simple Lyria Samples",
  sql: replaceCheck("sample_variations", "simple_shape", SIMPLE_SHAPE),
};
