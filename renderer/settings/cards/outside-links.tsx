import { ArrowUpRight } from "lucide-react";
import { buttonVariants } from "../../ui/button";
import type { OutsideLinkProps } from "../../ui/outside-link";

const HUGGING_FACE = "https://huggingface.co";

/** The host opens these in the user's web browser. */
export const OUTSIDE_PAGES = {
  huggingFaceSignUp: `${HUGGING_FACE}/join`,
  huggingFaceTokens: `${HUGGING_FACE}/settings/tokens`,
  stableAudioPackage: `${HUGGING_FACE}/stabilityai/stable-audio-3-optimized`,
  largeQwenLicense: `${HUGGING_FACE}/Qwen/Qwen3-4B-Instruct-2507/blob/main/LICENSE`,
  smallQwenLicense: `${HUGGING_FACE}/Qwen/Qwen3-1.7B/blob/main/LICENSE`,
  stabilityLicense: "https://stability.ai/license",
  stabilityKeys: "https://platform.stability.ai/account/keys",
  stabilityBilling: "https://platform.stability.ai/account/credits",
  geminiKeys: "https://aistudio.google.com/apikey",
  geminiPricing: "https://ai.google.dev/gemini-api/docs/pricing",
};

export function OutsideLinkButton({ href, children }: OutsideLinkProps) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noreferrer"
      className={buttonVariants({ variant: "outline", size: "sm" })}
    >
      {children}
      <ArrowUpRight />
    </a>
  );
}
