import { ArrowLeft } from "lucide-react";
import { useNavigate } from "react-router";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { Button } from "../ui/button";

export function BackToLibrary({ kind }: { kind: GeneratedAudioProjectKind }) {
  const navigate = useNavigate();
  const { plural, libraryPath } = getGeneratedAudioOwner(kind);
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={`Back to ${plural}`}
      title={`Back to ${plural}`}
      onClick={() => navigate(libraryPath)}
      className="size-9"
    >
      <ArrowLeft className="size-4.5" />
    </Button>
  );
}
