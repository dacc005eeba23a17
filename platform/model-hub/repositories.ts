/** A file of a repository. Its bytes are made from `seed`, so equal seeds are equal files. */
export interface HubFile {
  /**
   * Relative to the repository, with slashes between folders. The hub looks for an exact match and
   * takes the first, so a path must occur once in a repository. As `own` and `shared` are joined
   * as lists, a path in both would be listed twice.
   */
  path: string;
  /**
   * Says how much of the seed's endless stream is the file. Of two files with one seed and
   * different sizes, the shorter is the beginning of the longer.
   */
  size: number;
  /**
   * Hashed into the key of the stream. Object ids are made from seed and size together, so files
   * that agree in both share bytes and id, whatever repository they are in.
   */
  seed: string;
  /** Kept in large-file storage, whose listing gives the SHA-256. */
  large: boolean;
}

/**
 * Keyed by owner and name with one slash between, as the hub's addresses have it. The order of the
 * files counts, because the commit id is a hash over them in sequence.
 */
export type HubRepositories = Record<string, HubFile[]>;

/** Sizes in bytes by path. They are about a thousandth of the real ones. */
type Sizes = Record<string, number>;

/**
 * The ending decides, not the size: a picture of 240 bytes is large, and `vocab.json` with 2,777
 * is not. The `$` keeps out `model.safetensors.index.json`, which ends in `.json`.
 */
const LARGE_FILE = /\.(npz|npy|safetensors|pt|bin|onnx|mlxfn|tflite|model|png)$/;
/**
 * Added to each repository ahead of its `own` files, so an `own` entry of the same path would
 * replace the size given here. The seed holds the repository's name, so two READMEs of 40 bytes
 * still differ.
 */
const USUAL_FILES: Sizes = { ".gitattributes": 16, "README.md": 40 };
/**
 * Spread into the `shared` files of both functions below, which gives these three the same bytes
 * in all five repositories built with them. A new size here changes the commit id of all five.
 */
const QWEN_TOKENIZER: Sizes = {
  "merges.txt": 1_672,
  "tokenizer_config.json": 8,
  "vocab.json": 2_777,
};

/**
 * Only the weights vary in size between these repositories. `config.json` has 5 bytes in each but
 * other contents, being `own`, while the speech tokenizer is the same file everywhere, with one
 * SHA-256.
 */
const qwenSpeech = (weights: number) => ({
  own: { "config.json": 5, "model.safetensors": weights },
  shared: {
    ...QWEN_TOKENIZER,
    "generation_config.json": 3,
    "preprocessor_config.json": 2,
    "speech_tokenizer/config.json": 4,
    "speech_tokenizer/configuration.json": 2,
    "speech_tokenizer/model.safetensors": 682_293,
    "speech_tokenizer/preprocessor_config.json": 3,
  },
});

/**
 * Shared seeds are made from the path alone, also across the two functions. A path used in both
 * should therefore have one size, as those of the tokenizer do; otherwise one file would be a
 * cut-off copy of the other.
 */
const qwenText = (weights: number) => ({
  own: { "config.json": 4, "model.safetensors": weights, "model.safetensors.index.json": 64 },
  shared: {
    ...QWEN_TOKENIZER,
    "added_tokens.json": 2,
    "special_tokens_map.json": 2,
    "tokenizer.json": 11_423,
  },
});

/** `own` files differ from one repository to the next; `shared` ones are the same everywhere. */
const CONTENTS: Record<string, { own: Sizes; shared?: Sizes }> = {
  "stabilityai/stable-audio-3-optimized": {
    own: {
      "MLX/dit_medium_f16.npz": 2_907_301,
      "MLX/dit_sm-music_f16.npz": 919_194,
      "MLX/dit_sm-sfx_f16.npz": 919_194,
      "MLX/same_l_decoder_f32.npz": 1_704_312,
      "MLX/same_l_encoder_f32.npz": 1_704_313,
      "MLX/same_s_decoder_f32.npz": 218_091,
      "MLX/same_s_encoder_f32.npz": 214_946,
      "MLX/t5gemma_f16.npz": 567_443,
    },
  },
  "google/magenta-realtime-2": {
    own: {
      "models/mrt2_base/mrt2_base.mlxfn": 2_771_415,
      "models/mrt2_base/mrt2_base_state.safetensors": 16_940,
      "models/mrt2_small/mrt2_small.mlxfn": 455_655,
      "models/mrt2_small/mrt2_small_state.safetensors": 8_677,
      "resources/musiccoca/audio_preprocessor.tflite": 8_730,
      "resources/musiccoca/mapper.tflite": 86_167,
      "resources/musiccoca/music_encoder.tflite": 370_936,
      "resources/musiccoca/pretrained_vector_quantizer.tflite": 72_422,
      "resources/musiccoca/spm.model": 517,
      "resources/musiccoca/text_encoder.tflite": 418_674,
      "resources/spectrostream/decoder.safetensors": 209_853,
      "resources/spectrostream/encoder.safetensors": 37_013,
      "resources/spectrostream/quantizer.safetensors": 67_109,
      "resources/spectrostream/spectrostream_encoder.mlxfn": 104_320,
    },
  },
  "ACE-Step/Ace-Step1.5": {
    own: {
      "acestep-v15-turbo/config.json": 2,
      "acestep-v15-turbo/configuration_acestep_v15.py": 13,
      "acestep-v15-turbo/model.safetensors": 4_787_826,
      "acestep-v15-turbo/modeling_acestep_v15_turbo.py": 96,
      "acestep-v15-turbo/silence_latent.pt": 3_841,
      "vae/diffusion_pytorch_model.safetensors": 337_431,
    },
  },
  "ACE-Step/acestep-v15-xl-turbo": {
    own: {
      "config.json": 3,
      "configuration_acestep_v15.py": 13,
      "model-00001-of-00004.safetensors": 4_987_000,
      "model-00002-of-00004.safetensors": 4_987_000,
      "model-00003-of-00004.safetensors": 4_987_000,
      "model-00004-of-00004.safetensors": 4_988_000,
      "model.safetensors.index.json": 72,
      "silence_latent.pt": 3_841,
      "modeling_acestep_v15_xl_turbo.py": 97,
    },
  },
  "Qwen/Qwen3-TTS-12Hz-1.7B-Base": qwenSpeech(3_857_414),
  "Qwen/Qwen3-TTS-12Hz-0.6B-Base": qwenSpeech(1_829_344),
  "Qwen/Qwen3-TTS-12Hz-1.7B-VoiceDesign": qwenSpeech(3_833_403),
  "ResembleAI/chatterbox": {
    own: {
      "conds.pt": 107,
      "s3gen.safetensors": 1_056_485,
      "t3_cfg.safetensors": 2_129_654,
      "t3_multilingual.safetensors": 2_143_990,
      "tokenizer.json": 25,
      "ve.safetensors": 5_696,
    },
  },
  "ResembleAI/chatterbox-turbo": {
    own: {
      "conds.pt": 169,
      "merges.txt": 456,
      "s3gen.safetensors": 1_056_485,
      "s3gen_meanflow.safetensors": 1_064_875,
      "t3_turbo_v1.safetensors": 1_915_480,
      "tokenizer_config.json": 4,
      "ve.safetensors": 5_696,
      "vocab.json": 999,
    },
  },
  "YatharthS/LuxTTS": {
    own: {
      "config.json": 2,
      "fm_decoder.onnx": 477_534,
      "fm_decoder_int8.onnx": 124_657,
      "model.pt": 491_318,
      "text_encoder.onnx": 17_634,
      "text_encoder_int8.onnx": 5_570,
      "tokens.txt": 3,
      "vocoder/config.yaml": 2,
      "vocoder/vocos.bin": 63_972,
    },
  },
  "HumeAI/tada-1b": {
    own: {
      ".DS_Store": 6,
      "config.json": 2,
      "generation_config.json": 2,
      "graphics/overview.png": 240,
      "model.safetensors": 3_922_688,
    },
  },
  "HumeAI/tada-3b-ml": {
    own: {
      "config.json": 2,
      "final-graphics-polished/overview.png": 240,
      "generation_config.json": 2,
      "model-00001-of-00002.safetensors": 4_965_799,
      "model-00002-of-00002.safetensors": 3_901_260,
      "model.safetensors.index.json": 26,
    },
  },
  "HumeAI/tada-codec": {
    own: {
      "aligner/config.json": 2,
      "aligner/model.safetensors": 893_600,
      "aligner-multilingual/config.json": 2,
      "aligner-multilingual/model.safetensors": 7_868_000,
      "decoder/config.json": 2,
      "decoder/model.safetensors": 653_300,
      "encoder/config.json": 2,
      "encoder/model.safetensors": 1_309_300,
    },
  },
  "mlx-community/Qwen3-1.7B-4bit": qwenText(968_080),
  "mlx-community/Qwen3-4B-Instruct-2507-4bit": qwenText(2_263_022),
};

/** After a change here, run `npm run model-lock -- --stand-in`. */
export const REPOSITORIES: HubRepositories = Object.fromEntries(
  Object.entries(CONTENTS).map(([repo, { own, shared = {} }]) => [
    repo,
    [...filesOf({ ...USUAL_FILES, ...own }, repo), ...filesOf(shared, "shared")].sort((a, b) =>
      a.path < b.path ? -1 : 1,
    ),
  ]),
);

/**
 * Runs while the module loads, called from `REPOSITORIES` above. A function declaration is hoisted
 * and can stand down here, but the constants it reads, such as `LARGE_FILE`, must be set before
 * that call.
 */
function filesOf(sizes: Sizes, owner: string): HubFile[] {
  // With the owner `shared`, `vocab.json` gets the seed `shared/vocab.json` in whichever
  // repository it is listed; with a repository as owner, the seed is that repository's alone.
  return Object.entries(sizes).map(([path, size]) => ({
    path,
    size,
    seed: `${owner}/${path}`,
    large: LARGE_FILE.test(path),
  }));
}
