// Holds the place of the audio conversion helper, which setup looks for.
console.error("This build of Tolmira can't convert audio yet.");
process.exitCode = 1;
