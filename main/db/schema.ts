// The typed tables, and the one place to import them from. They only mirror columns: every table,
// check, key and index is made by the migrations, and `schema.test.ts` holds the two together.

export * from "./tables/collections";
export * from "./tables/generated-audio";
export * from "./tables/inference";
export * from "./tables/instruments";
export * from "./tables/preferences";
export * from "./tables/presets";
export * from "./tables/songs";
