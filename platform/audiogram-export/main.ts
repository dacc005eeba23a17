// Holds the place of the audiogram helper, which setup looks for.
console.error("This build of Tolmira can't convert audio into an audiogram yet.");
process.exitCode = 1;
