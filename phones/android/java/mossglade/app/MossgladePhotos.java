package mossglade.app;

import android.app.Activity;
import android.content.ActivityNotFoundException;
import android.content.Context;
import android.content.Intent;
import android.content.SharedPreferences;
import android.graphics.Bitmap;
import android.graphics.ColorSpace;
import android.graphics.ImageDecoder;
import android.net.Uri;
import android.os.Build;
import android.provider.MediaStore;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.OutputStream;
import org.libsdl.app.SDLActivity;

// The phone's own list of photos, which needs no permission. What the player chooses is laid down
// upright, no larger than the game needs, and in the colours that it reckons with.
public final class MossgladePhotos {
    static final int ASKED = 1;
    private static final int LONGEST_SIDE = 2048, QUALITY = 92;
    private static final String FILE = "file";
    private static volatile String answer = "";

    // `file` is where the photo will lie. It is kept: the system may end the game behind the list.
    public static boolean pick(String file) {
        Activity game = (Activity) SDLActivity.getContext();
        kept(game).edit().putString(FILE, file).apply();
        answer = "";
        Intent list = Build.VERSION.SDK_INT >= 33
                ? new Intent(MediaStore.ACTION_PICK_IMAGES)
                : new Intent(Intent.ACTION_OPEN_DOCUMENT).addCategory(Intent.CATEGORY_OPENABLE);
        try {
            game.startActivityForResult(list.setType("image/*"), ASKED);
            return true;
        } catch (ActivityNotFoundException none) {
            return false;
        }
    }

    // Once "selected", "cancelled" or "failed", and the file's path; before that nothing.
    public static String takePicked() {
        String told = answer;
        if (!told.isEmpty())
            answer = "";
        return told;
    }

    // A cloud may have to fetch it first.
    static void chosen(Context game, Uri photo) {
        String path = kept(game).getString(FILE, "");
        if (photo == null)
            answer = "cancelled " + path;
        else
            new Thread(() -> answer =
                    (layDown(game, photo, new File(path)) ? "selected " : "failed ") + path).start();
    }

    private static boolean layDown(Context game, Uri photo, File file) {
        File begun = new File(file + ".part");
        try {
            Bitmap picture = ImageDecoder.decodeBitmap(
                    ImageDecoder.createSource(game.getContentResolver(), photo),
                    (decoder, facts, source) -> {
                        int width = facts.getSize().getWidth(), height = facts.getSize().getHeight();
                        int longest = Math.max(width, height);
                        decoder.setAllocator(ImageDecoder.ALLOCATOR_SOFTWARE);
                        decoder.setTargetColorSpace(ColorSpace.get(ColorSpace.Named.SRGB));
                        if (longest > LONGEST_SIDE)
                            decoder.setTargetSize(Math.max(1, width * LONGEST_SIDE / longest),
                                    Math.max(1, height * LONGEST_SIDE / longest));
                    });
            file.getParentFile().mkdirs();
            try (OutputStream to = new FileOutputStream(begun)) {
                if (!picture.compress(Bitmap.CompressFormat.JPEG, QUALITY, to))
                    return false;
            }
            return begun.renameTo(file);
        } catch (IOException | RuntimeException failure) {
            begun.delete();
            return false;
        }
    }

    private static SharedPreferences kept(Context phone) {
        return phone.getSharedPreferences("photos", Context.MODE_PRIVATE);
    }
}
