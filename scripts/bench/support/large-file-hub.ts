// The stand-in hub, with the weights of the small prompt assistant as large as the real ones.
import { ModelHub } from "../../../platform/model-hub/hub";
import { REPOSITORIES } from "../../../platform/model-hub/repositories";

const REPO = "mlx-community/Qwen3-1.7B-4bit";
const files = (REPOSITORIES[REPO] ?? []).map((file) =>
  file.large ? { ...file, size: file.size * 1000 } : file,
);
const hub = await ModelHub.start({ ...REPOSITORIES, [REPO]: files });
process.send?.(hub.url);
process.on("disconnect", () => process.exit());
